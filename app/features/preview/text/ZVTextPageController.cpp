#include "app/features/preview/text/ZVTextPageController.h"

#include <QPainter>
#include <QTextLayout>
#include <list>

namespace {

/// Paints a page's text, broken into the same lines as ui::fittingLength() counted.
class ZVTextPage final : public ui::View {
 public:
  ZVTextPage(const QString& content, const ZVTextViewerConfig& config)
      : View(config.textRect), content_(content), color_(config.fontColor) {
    QTextOption option(Qt::AlignJustify);
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    option.setUseDesignMetrics(true);
    const double lineStep = ui::lineHeight(config.font) + config.lineSpace;
    double y = 0;
    for (const QString& text : content.split('\n')) {
      QTextLayout& paragraph =
          paragraphs_.emplace_back(ui::withNarrowApostrophes(text), config.font);
      paragraph.setTextOption(option);
      paragraph.setCacheEnabled(true);
      paragraph.beginLayout();
      for (QTextLine line = paragraph.createLine(); line.isValid(); line = paragraph.createLine()) {
        line.setLineWidth(width());
        line.setPosition({0, y});
        y += lineStep;
      }
      paragraph.endLayout();
    }
  }

  void paint(QPainter& painter, const QRectF&) override {
    painter.setPen(color_);
    for (const QTextLayout& paragraph : paragraphs_) paragraph.draw(&painter, {});
  }
  QString shownText() const override { return content_; }

 private:
  const QString content_;
  const QColor color_;
  std::list<QTextLayout> paragraphs_;
};

}  // namespace

void ZVTextPageController::viewDidLoad() {
  view()->setBackgroundColor(config_.backgroundColor);
  view()->add(std::make_shared<ZVTextPage>(content_, config_));
}
