#include "app/shared/views/controls/UWRefreshView.h"

#include <algorithm>
#include <cmath>

#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/ui/lists/ScrollView.h"
#include "platform/ui/motion/KeyAnimations.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"

using ui::Image;

namespace {

constexpr double kIconSide = 24;
constexpr double kFillerHeight = 600;  // no pull goes further
const char* const kSpin = "triggered";
const char* const kEnd = "end";
const char* const kReset = "reset";

}  // namespace

UWRefreshView::UWRefreshView(const QRectF& frame, StartBlock startBlock)
    : View(frame),
      defaultText("下拉刷新..."),
      freeText("释放刷新"),
      triggeredText("加载中..."),
      successText("加载成功"),
      errorText("加载失败"),
      defaultImage(Image::named("refresh_ic_loading")),
      iconImage(defaultImage),
      successImage(Image::named("refresh_ic_done")),
      errorImage(Image::named("refresh_ic_warning")),
      triggerOffset(frame.height()),
      rotationSpeed(2 * M_PI),
      startBlock_(std::move(startBlock)),
      imageView_(std::make_shared<ui::ImageView>()),
      textLabel_(std::make_shared<ui::Label>(QString(), ui::systemFont(14), colors::detail)) {
  setBackgroundColor(colors::gap);
  setResizing(ui::kFlexibleWidth);
  const auto filler =
      add(std::make_shared<View>(QRectF(0, -kFillerHeight, width(), kFillerHeight)));
  filler->setBackgroundColor(backgroundColor());
  filler->setResizing(ui::kFlexibleWidth);
  imageView_->setContentMode(ui::ContentMode::center);
  add(imageView_);
  add(textLabel_);
  look(defaultImage, defaultText);
}

UWRefreshView::~UWRefreshView() = default;

void UWRefreshView::layout() {
  const double middle = std::min(width(), ui::Screen::main().size().width()) * 0.5 - 45;
  imageView_->setBounds(QRectF(0, 0, kIconSide, kIconSide));
  imageView_->setCenter({middle, height() / 2});
  textLabel_->setFrame(QRectF(middle + 25, 5, 120, height() - 10));
}

ui::ScrollView* UWRefreshView::scrollView() const {
  return dynamic_cast<ui::ScrollView*>(parent());
}

void UWRefreshView::willMoveToParent(View*) {
  ui::ScrollView* list = scrollView();
  if (!list) return;
  list->pan().removeTarget(panTarget_);
  setRoom(false);
}

void UWRefreshView::didMoveToParent() {
  ui::ScrollView* list = scrollView();
  if (!list) return;
  panTarget_ =
      list->pan().addTarget(weakly([this](ui::Gesture& pan) { scrollViewDidScrollWithPan(pan); }));
}

void UWRefreshView::didMoveToWindow() {
  if (window() && status_ == refreshing) playRotateAnimation();  // leaving a window ends it
}

// --- The pull ---

void UWRefreshView::scrollViewDidScrollWithPan(const ui::Gesture& pan) {
  const ui::ScrollView* list = scrollView();
  if (!list || status_ >= refreshing) return;
  // 0 at rest, 1 where letting go refreshes.
  const double pulled = -(list->offset().y() + list->inset().top()) / triggerOffset;
  switch (pan.state()) {
    case ui::GestureState::began:
      return setStatus(pulling);
    case ui::GestureState::changed:
      if (list->offset().y() > 10) return;
      textLabel_->setText(pulled > 1 ? freeText : defaultText);
      if (pulled >= 0 && draggingAnimationEnabled) turnTo(pulled * 360);
      return;
    case ui::GestureState::ended:
    case ui::GestureState::cancelled:
      return pulled > 1 ? startRefresh() : setStatus(idle);
    default:
      return;
  }
}

// --- States ---

void UWRefreshView::setStatus(Status status) {
  if (status == status_) return;
  ++change_;
  switch (status) {
    case pulling:
      look(defaultImage, defaultText);
      status_ = status;
      return;
    case refreshing:
      return showRefreshing();
    case succeeded:
    case failed:
      status_ = status;
      return showEnd();
    case idle:
      return goIdle();
  }
}

void UWRefreshView::showRefreshing() {
  calls_.cancel(kReset);
  look(iconImage, triggeredText);
  playRotateAnimation();
  status_ = refreshing;
  // Both at once: a scroll that still ran when the refresh ends would leave the header in sight.
  ui::animate(0.25, [this] {
    ui::ScrollView* const list = scrollView();
    // In the middle of a list nobody sees it, but the room would push the pinned header down.
    if (!list || list->offset().y() >= triggerOffset) return;
    setRoom(true);
    list->setOffset({list->offset().x(), -list->inset().top()});
  });
  const auto self = ui::strong(this);
  if (startBlock_) startBlock_(*this);
}

void UWRefreshView::showEnd() {
  ui::stopPlaying(*imageView_, kSpin);
  turnTo(0);
  status_ == failed ? look(errorImage, errorText) : look(successImage, successText);
  calls_.later(kReset, 0, [this] { setStatus(idle); });
  if (status_ != failed || CloudNetworkUtils::isNetworkEnable()) return;
  ZVMessageTip::error(ZelvarErrorMessage::errorMessgeForCode(ZelvarErrorCode::noNetwork));
}

void UWRefreshView::goIdle() {
  const auto rest = [this] {
    status_ = idle;
    turnTo(0);
    look(defaultImage, defaultText);
  };
  if (!window() || !hasRoom_) {
    setRoom(false);
    return rest();
  }
  ui::animate(
      0.5, [this] { setRoom(false); }, weakly([this, rest, change = change_](bool) {
        if (change == change_) rest();
      }));
}

/// Keeps the header in sight when the list is at its top.
void UWRefreshView::setRoom(bool open) {
  ui::ScrollView* list = scrollView();
  if (!list || open == hasRoom_) return;
  hasRoom_ = open;
  list->addToInset({0, open ? triggerOffset : -triggerOffset, 0, 0});
  const double top = -list->inset().top();
  const bool lacksRoom = !open && !list->isDragging() && list->offset().y() < top;
  if (lacksRoom) list->setOffset({list->offset().x(), top});
}

// --- The end ---

void UWRefreshView::cancelAfterDelayEndRefresh() {
  calls_.cancel(kEnd);
}

void UWRefreshView::end(Status status) {
  cancelAfterDelayEndRefresh();
  if (status_ != idle) setStatus(status);
}

void UWRefreshView::endAfterDelay(Status status, double seconds) {
  if (seconds <= 0 || seconds >= 1000) return end(status);
  calls_.later(kEnd, std::max(seconds, 0.25), [this, status] { end(status); });
}

// --- Look ---

void UWRefreshView::look(const Image& image, const QString& text) {
  imageView_->setImage(image);
  textLabel_->setText(text);
}

void UWRefreshView::turnTo(double degrees) {
  ui::withoutAnimation([&] { imageView_->setTransform(QTransform().rotate(degrees)); });
}

/// Goes on from the angle that the pull has reached.
void UWRefreshView::playRotateAnimation() {
  ui::play(*imageView_, kSpin, ui::KeyAnimation::turning(2 * M_PI / rotationSpeed));
}
