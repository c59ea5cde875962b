#include "platform/ui/view/Label.h"

#include <algorithm>

#include "platform/ui/touch/Touch.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/WordBreaks.h"

namespace ui {
namespace {

using Formats = QList<QTextLayout::FormatRange>;

Formats formatsOf(const std::vector<TextRun>& runs) {
  Formats formats;
  int start = 0;
  for (const TextRun& run : runs) {
    QTextLayout::FormatRange range{start, static_cast<int>(run.text.size()), {}};
    range.format.setFont(run.font);
    range.format.setForeground(run.color);
    range.format.setFontUnderline(run.underline);
    range.format.setFontStrikeOut(run.strikeOut);
    start += range.length;
    formats << std::move(range);
  }
  return formats;
}

/// The name of a file may hold breaks and marks that turn its letters around, and must not hide
/// behind one how it ends. The text keeps its length, on which the formats count.
QString asShown(QString text, QChar lineBreak) {
  constexpr QChar kWithoutWidth(0x200C);
  for (const QChar each : {QChar(0x0A), QChar(0x2028), QChar(0x2029)}) {
    text.replace(each, lineBreak);
  }
  for (const int mark : {0x061C, 0x200F, 0x202B, 0x202D, 0x202E, 0x2067}) {
    text.replace(QChar(mark), kWithoutWidth);
  }
  return withNarrowApostrophes(std::move(text));
}

double tallestLine(const std::vector<TextRun>& runs) {
  double tallest = 0;
  for (const TextRun& run : runs) tallest = std::max(tallest, lineHeight(run.font));
  return tallest;
}

struct LineRules {
  double width;
  int most;  // 0 is without limit
  double height;
  std::vector<int> breaks;  // where a line may end; anywhere when there are none
};

/// Gives back what the line has of a word that goes on in the next one.
void keepWordsWhole(QTextLine& line, const std::vector<int>& breaks) {
  const int end = line.textStart() + line.textLength();
  const auto after = std::ranges::upper_bound(breaks, end);
  if (after == breaks.begin()) return;
  const int whole = *std::prev(after);
  if (whole > line.textStart() && whole < end) line.setLineWidth(line.cursorToX(whole) + 0.5);
}

/// Lines are as high as the phone's, not as the font's generous metrics ask. Returns their size.
QSizeF breakLines(QTextLayout& layout, const LineRules& rules) {
  double y = 0;
  double widest = 0;
  int count = 0;
  layout.beginLayout();
  for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
    const bool isLast = ++count == rules.most;
    line.setLineWidth(rules.width);
    keepWordsWhole(line, rules.breaks);
    // All that is left, for shortenLastLine().
    if (isLast && count > 1) {
      line.setNumColumns(static_cast<int>(layout.text().size()) - line.textStart());
    }
    line.setPosition(QPointF(0, y + (rules.height - line.height()) / 2));
    y += rules.height;
    widest = std::max(widest, line.naturalTextWidth());
    if (isLast) break;
  }
  layout.endLayout();
  return {widest, y};
}

/// As narrow as they can be without another line. Their natural width is not enough for that: a
/// letter may be narrower before the space that ends its line.
QSizeF balanceLines(QTextLayout& layout, LineRules rules) {
  const QSizeF taken = breakLines(layout, rules);
  double tooNarrow = 0;
  double enough = taken.width() + 1;
  while (enough - tooNarrow > 1) {
    rules.width = (tooNarrow + enough) / 2;
    (breakLines(layout, rules).height() > taken.height() ? tooNarrow : enough) = rules.width;
  }
  rules.width = enough + 0.5;
  // A single letter takes one line in any width.
  return breakLines(layout, rules).expandedTo({rules.width, 0});
}

Qt::TextElideMode elideMode(Truncation truncation) {
  switch (truncation) {
    case Truncation::end:
      return Qt::ElideRight;
    case Truncation::middle:
      return Qt::ElideMiddle;
    case Truncation::start:
      return Qt::ElideLeft;
    case Truncation::clip:
      return Qt::ElideNone;
  }
  return Qt::ElideNone;
}

/// True when it was too long: then the lines have to be broken anew.
bool shortenLastLine(QTextLayout& layout, double width, const QFont& font, Truncation truncation) {
  if (truncation == Truncation::clip || layout.lineCount() == 0) return false;
  const QTextLine last = layout.lineAt(layout.lineCount() - 1);
  if (last.naturalTextWidth() <= width + 0.5) return false;
  const int start = last.textStart();
  const QString rest = layout.text().mid(start).section(QChar::LineSeparator, 0, 0);
  const QString text = layout.text().left(start) +
                       QFontMetricsF(font).elidedText(rest, elideMode(truncation), width);
  const int length = static_cast<int>(text.size());
  Formats formats = layout.formats();
  for (QTextLayout::FormatRange& range : formats) range.start = std::min(range.start, length);
  if (!formats.empty()) formats.back().length = length - formats.back().start;
  layout.setText(text);
  layout.setFormats(formats);
  return true;
}

/// How far an aligned line begins from the left.
double indentOf(const QTextLine& line, double width, Qt::Alignment alignment) {
  const double room = width - line.naturalTextWidth();
  if (alignment & Qt::AlignHCenter) return room / 2;
  return alignment & Qt::AlignRight ? room : 0;
}

}  // namespace

// --- TextBlock ---

void TextBlock::setRuns(std::vector<TextRun> runs) {
  runs_ = std::move(runs);
  laidOut_ = -1;
}

QString TextBlock::text() const {
  if (runs_.size() == 1) return runs_[0].text;
  QString text;
  for (const TextRun& run : runs_) text += run.text;
  return text;
}

void TextBlock::layOut(double width) const {
  if (laidOut_ == width && layout_) return;
  laidOut_ = width;
  const QString text = asShown(this->text(), lines_ == 1 ? QChar::Space : QChar::LineSeparator);
  layout_ = std::make_unique<QTextLayout>(text, runs_.empty() ? systemFont(17) : runs_[0].font);
  layout_->setCacheEnabled(true);
  QTextOption option;
  option.setWrapMode(lines_ == 1 ? QTextOption::NoWrap : QTextOption::WrapAtWordBoundaryOrAnywhere);
  option.setUseDesignMetrics(true);
  layout_->setTextOption(option);
  layout_->setFormats(formatsOf(runs_));

  const LineRules rules{width > 0 ? width : 1e6, lines_, tallestLine(runs_),
                        balanced_ ? wordBreaks(text) : std::vector<int>()};
  QSizeF taken = balanced_ ? balanceLines(*layout_, rules) : breakLines(*layout_, rules);
  if (!runs_.empty() && shortenLastLine(*layout_, rules.width, runs_.back().font, truncation_)) {
    taken = breakLines(*layout_, rules);
    taken.setWidth(std::min(taken.width(), rules.width));
  }
  size_ = layout_->text().isEmpty()
              ? QSizeF(0, 0)
              : QSizeF(upToHalfPoint(taken.width()), upToHalfPoint(taken.height()));
}

QSizeF TextBlock::size(double width) const {
  layOut(lines_ == 1 ? 0 : width);
  return width > 0 ? QSizeF(std::min(size_.width(), width), size_.height()) : size_;
}

void TextBlock::paint(QPainter& painter, const QRectF& rect) const {
  if (runs_.empty()) return;
  // Short texts are laid out without a limit, so that measuring and painting share the work.
  layOut(lines_ == 1 ? 0 : rect.width());
  if (size_.width() > rect.width() + 0.5) layOut(rect.width());
  const double top = rect.top() + (rect.height() - size_.height()) / 2;
  for (int i = 0; i < layout_->lineCount(); ++i) {
    const QTextLine line = layout_->lineAt(i);
    line.draw(&painter, QPointF(rect.left() + indentOf(line, rect.width(), alignment_), top));
  }
}

int TextBlock::indexAt(QPointF point, const QRectF& rect) const {
  layOut(rect.width());
  const double top = rect.top() + (rect.height() - size_.height()) / 2;
  for (int i = 0; i < layout_->lineCount(); ++i) {
    const QTextLine line = layout_->lineAt(i);
    const double y = point.y() - top - line.y();
    if (y < 0 || y > line.height()) continue;
    const double x = point.x() - rect.left() - indentOf(line, rect.width(), alignment_);
    if (x < 0 || x > line.naturalTextWidth()) return -1;
    return line.xToCursor(x, QTextLine::CursorOnCharacter);
  }
  return -1;
}

// --- Label ---

Label::Label() : Label(QString()) {}

Label::Label(const QString& text, const QFont& font, const QColor& color)
    : text_(text),
      font_(font.pixelSize() > 0 ? font : systemFont(17)),
      color_(color.isValid() ? color : QColor(Qt::black)) {
  setTakesTouches(false);
  rebuild();
}

void Label::changed() {
  setNeedsDisplay();
  intrinsicSizeChanged();
}

void Label::rebuild() {
  if (plain_) block_.setRuns({{text_, font_, color_}});
}

void Label::setText(const QString& text) {
  if (plain_ && text == text_ && text.isNull() == text_.isNull()) return;
  text_ = text;
  plain_ = true;
  rebuild();
  changed();
}

void Label::setRuns(std::vector<TextRun> runs) {
  for (TextRun& run : runs) {
    if (run.font.pixelSize() <= 0) run.font = font_;
    if (!run.color.isValid()) run.color = color_;
  }
  plain_ = false;
  block_.setRuns(std::move(runs));
  changed();
}

void Label::setFont(const QFont& font) {
  if (font == font_) return;
  font_ = font;
  rebuild();
  changed();
}

void Label::setTextColor(const QColor& color) {
  if (color == color_) return;
  color_ = color;
  rebuild();
  setNeedsDisplay();
}

void Label::setAlignment(Qt::Alignment alignment) {
  block_.setAlignment(alignment);
  setNeedsDisplay();
}
void Label::setLines(int lines) {
  block_.setLines(lines);
  changed();
}
void Label::setTruncation(Truncation truncation) {
  block_.setTruncation(truncation);
  setNeedsDisplay();
}
void Label::setBalanced(bool balanced) {
  block_.setBalanced(balanced);
  changed();
}
void Label::setInsets(const QMarginsF& insets) {
  insets_ = insets;
  changed();
}

void Label::setLink(int start, int length, std::function<void()> tapped) {
  linkStart_ = start;
  linkLength_ = length;
  linkTapped_ = std::move(tapped);
  setTakesTouches(linkTapped_ != nullptr);
}

void Label::paint(QPainter& painter, const QRectF& rect) {
  block_.paint(painter, rect.marginsRemoved(insets_));
}

QSizeF Label::sizeThatFits(QSizeF available) const {
  const double sides = insets_.left() + insets_.right();
  const double width = available.width() > 0 ? std::max(available.width() - sides, 1.0) : 0;
  return block_.size(width) + QSizeF(sides, insets_.top() + insets_.bottom());
}

QSizeF Label::intrinsicSize() const {
  return sizeThatFits({});
}

bool Label::isOnLink(const Touch& touch) const {
  const int index = block_.indexAt(touch.in(this), bounds().marginsRemoved(insets_));
  return linkTapped_ && index >= linkStart_ && index < linkStart_ + linkLength_;
}

void Label::touchesBegan(const Touch& touch) {
  if (!isOnLink(touch)) View::touchesBegan(touch);
}

void Label::touchesEnded(const Touch& touch) {
  if (!isOnLink(touch)) return View::touchesEnded(touch);
  const auto tapped = linkTapped_;
  tapped();
}

}  // namespace ui
