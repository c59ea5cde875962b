#include "platform/ui/text/TextPager.h"

#include <QTextLayout>
#include <algorithm>

#include "platform/ui/view/Fonts.h"

namespace ui {

int fittingLength(const QString& text, int from, QSizeF size, const QFont& font,
                  double lineSpacing) {
  const int left = static_cast<int>(text.size()) - from;
  if (left <= 0) return 0;
  const double line = lineHeight(font);
  double room = size.height();
  int taken = 0;
  // Paragraph by paragraph, so that a chapter of a megabyte is never laid out as a whole.
  while (taken < left && room >= line - 0.01) {
    const qsizetype end = text.indexOf('\n', from + taken);
    const int length = end < 0 ? left - taken : static_cast<int>(end) - from - taken;
    // No more than could possibly fit: a letter is wider than a twentieth of its height.
    const int most = static_cast<int>((room / line + 1) * size.width() / (line / 20)) + 1;
    const QString part = text.mid(from + taken, std::min(length, most));
    QTextLayout layout(withNarrowApostrophes(part), font);
    QTextOption option;
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    option.setUseDesignMetrics(true);
    layout.setTextOption(option);
    layout.beginLayout();
    int fits = 0;
    bool whole = true;
    for (QTextLine next = layout.createLine(); next.isValid(); next = layout.createLine()) {
      if (room < line - 0.01) {
        whole = false;
        break;
      }
      next.setLineWidth(size.width());
      fits = next.textStart() + next.textLength();
      room -= line + lineSpacing;
    }
    layout.endLayout();
    taken += fits;
    if (!whole || fits < length) break;
    if (end >= 0) ++taken;  // the line break itself
  }
  return std::clamp(taken, 1, left);
}

}  // namespace ui
