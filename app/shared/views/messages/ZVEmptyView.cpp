#include "app/shared/views/messages/ZVEmptyView.h"

#include "app/shared/views/Colors.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Screen.h"

using ui::Image;
using ui::Label;

namespace {

constexpr double kSides = 60;  // free beside the block, both together

}  // namespace

/// Where and how a line of words lies in the block.
struct ZVEmptyView::Line {
  double y;
  double height;
  double fontSize;
  QColor color = colors::faint;
  double margin = 0;
};

ZVEmptyView::ZVEmptyView()
    : View(ui::Screen::main().bounds()), block_(add(std::make_shared<View>())) {}

void ZVEmptyView::layout() {
  block_->setCenter({width() / 2, height() / 2 - up_});
}

void ZVEmptyView::setBlock(QSizeF size, double up) {
  block_->setFrame(QRectF(QPointF(), size));
  up_ = up;
  setNeedsLayout();
}

void ZVEmptyView::addImage(const Image& image, QSizeF size) {
  auto view = std::make_shared<ui::ImageView>(image);
  view->setContentMode(ui::ContentMode::fit);
  view->setClips(true);
  view->setFrame(QRectF(QPointF((block_->width() - size.width()) / 2, 0), size));
  block_->add(view);
}

std::shared_ptr<Label> ZVEmptyView::addLine(const QString& text, const Line& line) {
  auto label = std::make_shared<Label>(text, ui::systemFont(line.fontSize), line.color);
  label->setAlignment(Qt::AlignHCenter);
  label->setFrame(QRectF(line.margin, line.y, block_->width() - 2 * line.margin, line.height));
  return block_->add(label);
}

ZVEmptyView::Ptr ZVEmptyView::initWithEmptyImage(const Image& image, const QString& text,
                                                 const QString& detail) {
  auto view = std::make_shared<ZVEmptyView>();
  view->setTakesTouches(false);
  view->setBlock({view->width() - kSides, 200});
  view->addImage(image, {150, 150});
  view->textLabel_ = view->addLine(text, {.y = 160, .height = 18, .fontSize = 18});
  view->detailTextLabel_ = view->addLine(detail, {.y = 187, .height = 13, .fontSize = 13});
  return view;
}

ZVEmptyView::Ptr ZVEmptyView::initWithEmptyIcon(const Image& icon, const QString& text,
                                                const QString& detail) {
  auto view = std::make_shared<ZVEmptyView>();
  view->setBlock({view->width() - kSides, 154});
  view->addImage(icon, {100, 84});
  view->addLine(text, {.y = 89, .height = 30, .fontSize = 16, .color = ui::rgb(0x9FABB2)});
  view->addLine(detail, {.y = 124, .height = 30, .fontSize = 14, .color = ui::rgb(0xD0D0D0)});
  return view;
}

ZVEmptyView::Ptr ZVEmptyView::initWithEmptyImage(const Image& image) {
  auto view = std::make_shared<ZVEmptyView>();
  view->setBlock(image.size());
  view->addImage(image, image.size());
  return view;
}

ZVEmptyView::Ptr ZVEmptyView::initWithEmptyText(const QString& text, const Image& icon,
                                                double offsetY) {
  auto view = std::make_shared<ZVEmptyView>();
  const double iconHeight = icon.size().height();
  const double y = iconHeight > 0 ? iconHeight + 10 : 0;
  view->setBlock({view->width(), y + 20}, offsetY);
  if (icon) view->addImage(icon, icon.size());
  view->textLabel_ = view->addLine(text, {.y = y, .height = 20, .fontSize = 18, .margin = 10});
  view->textLabel_->setTruncation(ui::Truncation::middle);
  return view;
}

ZVEmptyView::Ptr ZVEmptyView::initWithFullText(const QString& text, const Image& icon,
                                               const QString& clickText,
                                               std::function<void()> clicked) {
  auto view = std::make_shared<ZVEmptyView>();
  const double iconHeight = icon.size().height();
  const double y = iconHeight > 0 ? iconHeight + 8 : 0;
  view->setBlock({view->width(), y + 20});
  view->block_->setBackgroundColor(Qt::white);
  if (icon) view->addImage(icon, icon.size());
  const QColor grey = QColor::fromRgbF(0.6f, 0.6f, 0.6f);
  const auto label =
      view->addLine(text, {.y = y, .height = 20, .fontSize = 16, .color = grey, .margin = 10});
  label->setTruncation(ui::Truncation::middle);

  const qsizetype at = clickText.isEmpty() ? -1 : text.indexOf(clickText);
  if (at < 0) return view;
  const QFont font = ui::systemFont(16);
  const QColor blue = QColor::fromRgbF(0.19f, 0.57f, 0.95f);
  label->setRuns({{text.left(at), font, grey},
                  {clickText, font, blue, true},
                  {text.mid(at + clickText.size()), font, grey}});
  label->setLink(static_cast<int>(at), static_cast<int>(clickText.size()), std::move(clicked));
  return view;
}
