#include "sdk/openplatform/headimage/MWUiKit.h"

#include "platform/ui/view/Drawing.h"
#include "sdk/openplatform/config/MWDataReport.h"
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

bool MWUiKit::canBegin() const {
  return calls_->session().canCall() && !page_;
}

bool MWUiKit::setUserHeadpic(const ui::Image& image, const QString& fileName) {
  if (!canBegin()) return false;
  if (!makePage(image, fileName)) return true;
  window_.open(page_);
  return true;
}

std::shared_ptr<ui::ViewController> MWUiKit::getHeadImageViewController(const ui::Image& image,
                                                                        const QString& fileName) {
  return canBegin() && makePage(image, fileName) ? page_ : nullptr;
}

bool MWUiKit::makePage(const ui::Image& image, const QString& fileName) {
  const MarvaneSession& session = calls_->session();
  if (!image || qint64{image.pixels().width()} * image.pixels().height() > kMostPixels) {
    if (const auto told = session.sessionDelegate.lock()) {
      told->setUserHeadpicResponse(
          MWOpenSDKErrorUtil::apiResponseFromErrorCode(MWOpenSDKError::userHeadPicLarge, 1));
    }
    return false;
  }
  const QString name = fileName.isEmpty() ? "kxPic" : fileName;
  page_ = std::make_shared<SetHeadImageViewController>(
      image, session.appId(),
      SetHeadImageViewController::Delegate{
          weakly([this, name](const ui::Image& cut) { return upload(cut, name); }),
          weakly([this] { closeTimer_.once(kCloseSeconds, [this] { doClose(); }); })});
  const auto showNick =
      page_->weakly([page = page_.get(), &session] { page->setNick(session.userNick); });
  showNick();
  if (session.userNick.isEmpty()) calls_->fetchNick(showNick);
  MWDataReport::reportData(kOpened, session.appId());
  return true;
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
  const auto page = std::exchange(page_, nullptr);
  const MarvaneSession& session = calls_->session();
  if (!window_) {
    const auto told = session.sessionDelegate.lock();
    if (page && told) told->doCloseViewController(*page);
    return;
  }
  MWDataReport::reportData(page->hasNick() ? kClosedWithNick : kClosedWithoutNick, session.appId());
  window_.close();
}
