#include "app/shared/screens/cells/ZVBaseListCollectionViewCell.h"

#include <algorithm>
#include <cmath>

#include "app/common/items/CloudItems.h"
#include "app/common/text/ShortTexts.h"
#include "app/shared/images/ItemPictures.h"
#include "app/shared/views/Colors.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"

namespace {

constexpr double kMoveSeconds = 0.25;
constexpr double kGutter = 40;
constexpr double kRowCheckSide = 56;
constexpr double kMoreSide = 45;
constexpr double kMargin = 7.5;  // above and below the thumbnail
constexpr double kRowGap = 10;
constexpr double kRight = 40;
constexpr double kRowNameHeight = 20.5;

}  // namespace

ZVBaseListCollectionViewCell::ZVBaseListCollectionViewCell()
    : textLabel_(contentView()->add(
          std::make_shared<ui::Label>(QString(), ui::systemFont(17), Qt::black))),
      detailTextLabel_(contentView()->add(
          std::make_shared<ui::Label>(QString(), ui::systemFont(13), colors::detail))),
      bottomLineView_(contentView()->add(std::make_shared<ui::View>())),
      iconView_(contentView()->add(std::make_shared<ui::Button>(
          ui::Image::named("index_more.png"), [this](ui::Control&) { dropDownMenuAction(); }))),
      panGestureRecognizer_(std::make_shared<ui::PanGesture>()),
      normalBackgroundColor_(Qt::white),
      selectedBackgroundColor_(colors::pressedTile) {
  const auto selected = std::make_shared<ui::View>();
  selected->setBackgroundColor(colors::pressedRow);
  setSelectedBackground(selected);
  contentView()->setBackgroundColor(normalBackgroundColor_);
  imageView()->setBackgroundColor({});
  imageView()->timeHeadIndent = 2;
  imageView()->bottomHeight = 12;
  imageView()->timeFontSize = 10;
  textLabel_->setTruncation(ui::Truncation::middle);
  detailTextLabel_->setTruncation(ui::Truncation::middle);
  bottomLineView_->setBackgroundColor(colors::listLine);
  panGestureRecognizer_->addTarget([this](ui::Gesture&) { cellPanAction(); });
  panGestureRecognizer_->setDelegate(this);
  addGesture(panGestureRecognizer_);
}

// --- The item ---

void ZVBaseListCollectionViewCell::setCurrentCellItem(const ListItem& item) {
  ZVCollectionViewCell::setCurrentCellItem(item);
  const auto entry = item.as<ZelvarItem>();
  if (!entry) return;
  textLabel_->setText(entry->name());
  setNeedsLayout();
  const auto file = item.as<ZelvarFile>();
  if (!file) return detailTextLabel_->setText(QString());
  const QString time = formatedShowTime(static_cast<double>(file->mtime() / 1000));
  const QString size = formatFileSize(static_cast<int64_t>(file->size()));
  detailTextLabel_->setText(isNote(*file) ? time : time + "   " + size);
}

void ZVBaseListCollectionViewCell::reloadThumbImageView() {
  if (const auto item = currentCellItem().as<ZelvarItem>()) {
    setImageWithZelvarItem(*imageView(), *item, sizeMode(), false);
  }
}

void ZVBaseListCollectionViewCell::dropDownMenuAction() {
  const auto self = ui::strong(this);
  if (const auto delegate = menuDelegate_.lock()) {
    delegate->didClickedDropDownButton(*this, *iconView_);
  }
}

// --- Touch feedback ---

void ZVBaseListCollectionViewCell::setNormalBackgroundColor(const QColor& color) {
  normalBackgroundColor_ = color;
  if (!isHighlighted()) contentView()->setBackgroundColor(color);
}

void ZVBaseListCollectionViewCell::setHighlighted(bool highlighted, bool animated) {
  ZVCollectionViewCell::setHighlighted(highlighted, animated);
  calls_.cancel("highlight");
  if (highlighted) return contentView()->setBackgroundColor(selectedBackgroundColor_);
  calls_.later("highlight", 0.01,
               [this] { contentView()->setBackgroundColor(normalBackgroundColor_); });
}

void ZVBaseListCollectionViewCell::prepareForReuse() {
  ZVCollectionViewCell::prepareForReuse();
  calls_.cancel("highlight");
  contentView()->setBackgroundColor(normalBackgroundColor_);
}

/// Neither the strip nor a swipe goes on to another item.
void ZVBaseListCollectionViewCell::didEndDisplay() {
  ZVCollectionViewCell::didEndDisplay();
  panGestureRecognizer_->cancel();
  if (holdsStrip()) setActionViewVisible(false, false, true);
}

// --- Edit mode ---

void ZVBaseListCollectionViewCell::setEditing(bool editing, bool animated,
                                              ui::Finished completion) {
  if (holdsStrip()) setActionViewVisible(false, false, true);
  ZVCollectionViewCell::setEditing(editing, false);
  panGestureRecognizer_->setEnabled(!editing);
  iconView_->setHidden(editing);
  const double gutter = editing ? kGutter : 0;
  if (gutter == gutter_) {
    if (completion) completion(true);
    return;
  }
  if (animated) layoutNow();  // the mark comes from its own place, not from nowhere
  gutter_ = gutter;
  setNeedsLayout();
  if (!animated) {
    if (completion) completion(true);
    return;
  }
  ui::animate(
      kMoveSeconds, [this] { layoutNow(); }, std::move(completion));
}

void ZVBaseListCollectionViewCell::styleCheckedButton(ui::Button& button) {
  button.setAlignment(Qt::AlignRight);
}

QRectF ZVBaseListCollectionViewCell::checkedButtonFrame() const {
  return {gutter_ - kRowCheckSide, (height() - kRowCheckSide) / 2, kRowCheckSide, kRowCheckSide};
}

// --- The swipe ---

bool ZVBaseListCollectionViewCell::holdsStrip() const {
  return actionView_ && actionView_->parent() == this;
}

bool ZVBaseListCollectionViewCell::gestureShouldBegin(ui::Gesture& gesture) {
  if (!actionView_ || actionView_->isVisible() || gesture.fingers() > 1) return false;
  const QPointF way = panGestureRecognizer_->translation(this);
  return std::abs(way.x()) > std::abs(way.y());
}

void ZVBaseListCollectionViewCell::cellPanAction() {
  if (!actionView_) return;
  switch (panGestureRecognizer_->state()) {
    case ui::GestureState::began:
      ++move_;
      return placeStrip();
    case ui::GestureState::changed:
      return moveContent(panGestureRecognizer_->translation(this).x());
    case ui::GestureState::ended:
      return setActionViewVisible(panGestureRecognizer_->velocity(this).x() < 0, true, true);
    default:
      return setActionViewVisible(false, true, true);
  }
}

void ZVBaseListCollectionViewCell::setActionViewVisible(bool visible, bool animated, bool always) {
  if (!actionView_ || (actionView_->isVisible() == visible && !always)) return;
  if (visible) placeStrip();
  const bool isClosing = !visible && contentView()->transform().isIdentity();
  if (!holdsStrip() || (isClosing && animated && !always)) return;
  const double x = visible ? -actionView_->width() : 0;
  const auto end = [this, visible, move = ++move_] {
    if (move != move_ || !actionView_) return;
    actionView_->setVisible(visible);
    if (!visible) actionView_->removeFromParent();
  };
  if (!animated) {
    moveContent(x);
    return end();
  }
  ui::animate(
      kMoveSeconds, [=, this] { moveContent(x); }, weakly([end](bool) { end(); }));
}

void ZVBaseListCollectionViewCell::placeStrip() {
  const auto other = actionView_->cell();  // on its way to open or closed
  if (other && other.get() != this) other->setActionViewVisible(false, false, true);
  const double strip = actionView_->width();
  actionView_->setFrame(QRectF(width() - strip, 0, strip, height()));
  insertBelow(actionView_, contentView().get());
}

/// Only to the left: there is nothing on the other side.
void ZVBaseListCollectionViewCell::moveContent(double x) {
  contentView()->setTransform(QTransform::fromTranslate(std::min(x, 0.0), 0));
}

// --- Layout ---

/// A square as high as the row allows.
QRectF ZVBaseListCollectionViewCell::imageViewFrame() const {
  const double side = height() - 2 * kMargin;
  return {gutter_ + kRowGap, kMargin, side, side};
}

void ZVBaseListCollectionViewCell::layout() {
  ZVCollectionViewCell::layout();
  const QRectF picture = imageViewFrame();
  const double left = picture.right() + kRowGap;
  const double room = std::max(width() - kRight - left, 0.0);
  const bool isAlone = detailTextLabel_->text().isEmpty();
  const double top = isAlone ? (height() - kRowNameHeight) / 2 : textLabelTop_;
  textLabel_->setFrame(QRectF(left, top, room, kRowNameHeight));
  detailTextLabel_->setFrame(QRectF(left, picture.bottom() - 16, room, 16));
  const double line = ui::Screen::main().pixel();
  bottomLineView_->setFrame(
      QRectF(picture.right() + 5, height() - line, width() - picture.right() - 5, line));
  iconView_->setFrame(
      QRectF(width() - kMoreSide, (height() - kMoreSide) / 2, kMoreSide, kMoreSide));
}
