#include "sdk/openplatform/headimage/MWUiKit.h"

#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Window.h"
#include "sdk/openplatform/common/MWDataReport.h"
#include "sdk/openplatform/headimage/SetHeadImageViewController.h"
#include "sdk/openplatform/http/MWOpenSDKErrorUtil.h"

namespace {

constexpr qint64 kMostPixels = 3264 * 2448;
constexpr qsizetype kLargestPng = 102'400;
constexpr double kCloseSeconds = 0.1;

constexpr auto kOpened = "10653";
constexpr auto kClosedWithNick = "10659";
constexpr auto kClosedWithoutNick = "10661";

}  // namespace

MWUiKit::~MWUiKit() {
  if (window_) window_->setHidden(true);
}

bool MWUiKit::setUserHeadpic(const ui::Image& image, const QString& fileName) {
  MarvaneSession& session = calls_->session();
  if (!session.canCall() || window_) return false;
  if (image && qint64{image.pixels().width()} * image.pixels().height() <= kMostPixels) {
    showWindow(image, fileName.isEmpty() ? "kxPic" : fileName);
  } else if (const auto told = session.sessionDelegate.lock()) {
    told->setUserHeadpicResponse(
        MWOpenSDKErrorUtil::apiResponseFromErrorCode(MWOpenSDKError::userHeadPicLarge, 1));
  }
  return true;
}

void MWUiKit::showWindow(const ui::Image& image, const QString& fileName) {
  const MarvaneSession& session = calls_->session();
  page_ = std::make_shared<SetHeadImageViewController>(
      image, session.appId(),
      SetHeadImageViewController::Delegate{
          weakly([this, fileName](const ui::Image& cut) { return upload(cut, fileName); }),
          weakly([this] { closeTimer_.once(kCloseSeconds, [this] { doClose(); }); })});
  const auto showNick =
      page_->weakly([page = page_.get(), &session] { page->setNick(session.userNick); });
  showNick();
  if (session.userNick.isEmpty()) calls_->fetchNick(showNick);

  keyWindow_ = ui::Screen::main().keyWindow();
  window_ = std::make_shared<ui::Window>();
  window_->setRootController(page_);
  window_->makeKeyAndVisible();
  MWDataReport::reportData(kOpened, session.appId());
}

bool MWUiKit::upload(const ui::Image& cut, const QString& fileName) {
  const QByteArray png = ui::pngFile(cut);
  if (png.isEmpty()) return false;
  return calls_->uploadHeadPicture(
      png.size() > kLargestPng ? ui::jpegFile(cut, 0.5) : png, fileName,
      page_->weakly(
          std::bind_front(&SetHeadImageViewController::setViewControllerResponse, page_.get())));
}

void MWUiKit::doClose() {
  if (!window_) return;
  MWDataReport::reportData(page_->hasNick() ? kClosedWithNick : kClosedWithoutNick,
                           calls_->session().appId());
  std::exchange(window_, nullptr)->setHidden(true);
  page_ = nullptr;
  if (const auto before = keyWindow_.lock()) before->makeKeyAndVisible();
}
