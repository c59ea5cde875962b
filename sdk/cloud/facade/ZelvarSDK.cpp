#include "sdk/cloud/facade/ZelvarSDK.h"

#include "base/Process.h"
#include "base/RandomSource.h"
#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/ListNews.h"
#include "sdk/cloud/facade/ZelvarSDKBiz.h"
#include "sdk/cloud/facade/requests/Adapters.h"

using namespace facade;

namespace {

/// Answers the core's questions from the app's context, which is looked up anew each time.
class ZelvarSDKContextForiOS final : public xpZelvarSDKContext {
 public:
  explicit ZelvarSDKContextForiOS(std::shared_ptr<const ZelvarSDK::ContextSlot> slot)
      : slot_(std::move(slot)) {}

  std::string getCachePath() const override { return utf8(app()->getCachePath()); }
  std::string getDocumentPath() const override { return utf8(app()->getDocumentPath()); }
  std::string getDeviceId() const override { return utf8(app()->getDeviceId()); }
  std::string getDeviceName() const override { return utf8(app()->getDeviceName()); }
  std::string getDeviceInfo() const override { return utf8(app()->getDeviceInfo()); }
  ScreenSize getScreenSize() const override {
    const QSizeF size = app()->getScreenSize().expandedTo({0, 0});
    return {static_cast<uint64_t>(size.width()), static_cast<uint64_t>(size.height())};
  }
  std::string getWifiBssid() const override { return utf8(app()->getWifiBssid()); }
  int getNetworkType() const override { return app()->getNetworkType(); }
  int getNetworkStatus() const override { return app()->getNetworkStatus(); }
  int getPlatform() const override { return app()->getPlatform(); }

  uint64_t getUin() const override { return static_cast<uint64_t>(app()->getUin()); }
  uint64_t getLoginType() const override { return static_cast<uint64_t>(app()->getLoginType()); }
  std::string getOpenID() const override { return utf8(app()->getOpenID()); }
  std::string getOpenKey() const override { return utf8(app()->getOpenKey()); }
  std::string getAccessToken() const override { return utf8(app()->getAccessToken()); }
  std::string getRefreshToken() const override { return utf8(app()->getRefreshToken()); }

  void traceLog(const std::string& line, xpZelvarLogLevel level) override {
    app()->traceLog(QString::fromStdString(line), static_cast<ZelvarLogLevel>(level));
  }

  void listsChanged(const CloudLists& lists) override { base::shared<ListNews>()->add(lists); }

  void sendRequest(const std::string& command, std::string request,
                   Completion completion) override {
    app()->sendRequest(toData(request), toText(command),
                       [completion = std::move(completion)](const QByteArray& response,
                                                            const platform::Error& error) {
                         const auto size = static_cast<size_t>(response.size());
                         completion(error.code, {response.constData(), size});
                       });
  }

 private:
  std::shared_ptr<ZelvarSDKContext> app() const {
    const auto context = slot_->get().lock();
    return context ? context : fallbacks_;
  }

  const std::shared_ptr<const ZelvarSDK::ContextSlot> slot_;
  const std::shared_ptr<ZelvarSDKContext> fallbacks_ = std::make_shared<ZelvarSDKContext>();
};

}  // namespace

xpZelvarSDK& facade::core() {
  return *base::shared<xpZelvarSDK>();
}

ZelvarSDK::ZelvarSDK() {
  core().registerContext(std::make_shared<ZelvarSDKContextForiOS>(context_));
}

void ZelvarSDK::reset() {
  core().reset();
  base::shared<ZelvarSDKBiz>()->reset();
}

QString ZelvarSDK::newRequestName() {
  return QString::fromStdString(base::random().uuid());
}

QString ZelvarSDK::getThumbURL(const ZelvarFile& file, int64_t size) {
  const QString edge = QString::number(size);
  if (file.type() == ZelvarFile::video) return file.thumbUrl() + '/' + edge;
  return file.thumbUrl() + "&size=" + edge + '*' + edge;
}
