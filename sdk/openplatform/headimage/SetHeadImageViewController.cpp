#include "sdk/openplatform/headimage/SetHeadImageViewController.h"

#include "platform/foundation/text/Dates.h"
#include "platform/foundation/text/Text.h"
#include "platform/net/NetworkFacts.h"
#include "platform/ui/controls/Spinner.h"
#include "platform/ui/pages/BarItem.h"
#include "platform/ui/pages/ToolBar.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Screen.h"
#include "sdk/openplatform/config/MWDataReport.h"
#include "sdk/openplatform/headimage/UINotifyView.h"

namespace {

constexpr int kLongestSide = 2048;
constexpr int kCutSide = 640;
constexpr int kNickLimit = 24;
constexpr double kToolBarHeight = 55;
constexpr double kToastSeconds = 1.1;

constexpr auto kRetry = "重试";
constexpr auto kNetworkProblem = "网络有问题，检查一下网络再重试:)";

constexpr auto kDragged = "10654";
constexpr auto kChosen = "10655";
constexpr auto kCancelled = "10656";
constexpr auto kRetried = "10657";
constexpr auto kSet = "10658";
constexpr auto kFailed = "10660";

QImage fitted(const QImage& pixels, int side) {
  return pixels.scaled(side, side, Qt::KeepAspectRatio, Qt::SmoothTransformation);
}

/// With one pixel to a point.
ui::Image workingCopy(const QImage& pixels) {
  const bool isLarge = qint64{pixels.width()} * pixels.height() > kLongestSide * kLongestSide;
  return ui::Image(isLarge ? fitted(pixels, kLongestSide) : pixels);
}

}  // namespace

SetHeadImageViewController::SetHeadImageViewController(const ui::Image& image, QString appId,
                                                       Delegate delegate)
    : image_(workingCopy(image.pixels())),
      appId_(std::move(appId)),
      delegate_(std::move(delegate)),
      enterTime_(platform::now()) {}

void SetHeadImageViewController::viewDidLoad() {
  setAdjustsScrollInsets(false);
  view()->setBackgroundColor(Qt::black);
  addPicture();
  addBands();
  nickLabel_ = view()->add(std::make_shared<ui::Label>(QString(), ui::systemFont(18), Qt::white));
  kxImage_ = view()->add(std::make_shared<ui::ImageView>(ui::Image::named("kx")));
  activityView_ = view()->add(std::make_shared<ui::Spinner>(Qt::white, 37));
  activityView_->sizeToFit();
  activityView_->setCenter(square().center());
}

QRectF SetHeadImageViewController::square() const {
  const QSizeF screen = ui::Screen::main().size();
  return {0, (screen.height() - screen.width()) / 2, screen.width(), screen.width()};
}

void SetHeadImageViewController::addPicture() {
  const QRectF frame = square();
  const QSizeF shown = image_.size().scaled(frame.size(), Qt::KeepAspectRatioByExpanding);
  const double zoom = shown.width() / image_.size().width();
  scrollView_ = view()->add(std::make_shared<ui::ScrollView>(frame));
  scrollView_->setClips(false);
  scrollView_->setShowsIndicators(false);
  scrollView_->setDelegate(this);
  headImage_ = scrollView_->add(std::make_shared<ui::ImageView>(image_));
  headImage_->setFrame({QPointF(), image_.size()});
  scrollView_->setContentSize(image_.size());
  scrollView_->setZoomRange(zoom, std::max(2 * zoom, 1.0));
  scrollView_->setZoom(zoom);
  scrollView_->setOffset(
      {(shown.width() - frame.width()) / 2, (shown.height() - frame.height()) / 2});
}

void SetHeadImageViewController::addBands() {
  const QRectF frame = square();
  for (const double y : {0.0, frame.bottom()}) {
    const auto band =
        view()->add(std::make_shared<ui::View>(QRectF(0, y, frame.width(), frame.top())));
    band->setBackgroundColor(ui::rgb(0x000000, 0.6));
    band->setTakesTouches(false);
  }
  const auto outline = view()->add(std::make_shared<ui::View>(frame));
  outline->setBorder(1, Qt::white);
  outline->setTakesTouches(false);

  const auto bar = view()->add(std::make_shared<ui::ToolBar>());
  bar->setFrame({0, frame.bottom() + frame.top() - kToolBarHeight, frame.width(), kToolBarHeight});
  bar->setBarColor(ui::rgb(0x141414, 0.9));
  bar->setTintColor(Qt::white);
  selectBtn_ = ui::BarItem::text("选取", weakly([this](ui::BarItem&) { selectBtnClick(); }));
  bar->setItems({ui::BarItem::text("取消", weakly([this](ui::BarItem&) { cancelBtnClick(); })),
                 ui::BarItem::flexibleSpace(), selectBtn_});
  const auto hint =
      view()->add(std::make_shared<ui::Label>("移动和缩放", ui::systemFont(14), Qt::white));
  hint->sizeToFit();
  hint->setCenter(bar->center());
}

void SetHeadImageViewController::setNick(const QString& nick) {
  constexpr double kIconSide = 18;
  constexpr double kGap = 3.5;
  constexpr double kTop = 25;
  view();
  nickLabel_->setText(truncated(nick, kNickLimit));
  const QSizeF text = ui::measure(nickLabel_->text(), nickLabel_->font());
  const double left = (square().width() - text.width() - kIconSide) / 2;
  kxImage_->setFrame({left, kTop + (text.height() - kIconSide) / 2, kIconSide, kIconSide});
  kxImage_->setHidden(nick.isEmpty());
  nickLabel_->setFrame({QPointF(left + kIconSide + kGap, kTop), text});
}

bool SetHeadImageViewController::hasNick() const {
  return nickLabel_ && !nickLabel_->text().isEmpty();
}

QString SetHeadImageViewController::truncated(const QString& text, int limit) {
  for (qsizetype i = 0; i < text.size(); ++i) {
    limit -= text[i].unicode() <= 255 ? 1 : 2;
    if (limit < 0) return platform::cut(text, std::max<qsizetype>(i - 1, 0)) + "…";
  }
  return text;
}

void SetHeadImageViewController::willBeginDragging(ui::ScrollView&) {
  MWDataReport::reportData(kDragged, appId_);
}

ui::View* SetHeadImageViewController::viewForZooming(ui::ScrollView&) {
  return headImage_.get();
}

void SetHeadImageViewController::cancelBtnClick() {
  MWDataReport::reportData(kCancelled, appId_, secondsShown());
  delegate_.didCancelled();
}

void SetHeadImageViewController::selectBtnClick() {
  selectBtn_->title() == kRetry ? MWDataReport::reportData(kRetried, appId_)
                                : MWDataReport::reportData(kChosen, appId_, secondsShown());
  if (platform::NetworkFacts::current().status == platform::NetworkFacts::none) {
    return offerRetry(kNetworkProblem);
  }
  if (!delegate_.didFinishedSetUserLocalPic(cut())) return;
  selectBtn_->setEnabled(false);
  activityView_->start();
}

ui::Image SetHeadImageViewController::cut() const {
  const QRectF seen = scrollView_->convert(scrollView_->bounds(), headImage_.get());
  const QImage pixels = image_.pixels().copy(seen.toRect() & image_.pixels().rect());
  return ui::Image(pixels.width() > kCutSide ? fitted(pixels, kCutSide) : pixels);
}

void SetHeadImageViewController::setViewControllerResponse(const APIResponse& response) {
  activityView_->stop();
  if (response.serverCode() == 0) {
    MWDataReport::reportData(kSet, appId_);
    return showNotify("ico_tip_succcess", "设置成功", delegate_.didCancelled);
  }
  MWDataReport::reportData(kFailed, appId_);
  offerRetry(response.retCode == 0 ? "设置出错了，请重新登录再尝试下呢:)" : kNetworkProblem);
}

void SetHeadImageViewController::offerRetry(const QString& text) {
  selectBtn_->setEnabled(true);
  selectBtn_->setTitle(kRetry);
  showNotify("ico_tip_err", text);
}

void SetHeadImageViewController::showNotify(const QString& icon, const QString& text,
                                            std::function<void()> gone) {
  if (notify_) notify_->removeFromParent();
  notify_ = view()->add(std::make_shared<UINotifyView>(ui::Image::named(icon), text));
  notify_->setCenter(square().center());
  notify_->presentWithDuration(1, 0.5);
  timer_.once(kToastSeconds, [this, gone] {
    std::exchange(notify_, nullptr)->removeFromParent();
    if (gone) gone();
  });
}

double SetHeadImageViewController::secondsShown() const {
  return static_cast<double>(enterTime_.secsTo(platform::now()));
}
