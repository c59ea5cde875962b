#include "sdk/cloud/facade/testing/SdkPhone.h"

#include "sdk/cloud/facade/convert/Values.h"
#include "sdk/cloud/net/xpZelvarSDKContext.h"

namespace facade::testing {
namespace {

class AppContext final : public ZelvarSDKContext {
 public:
  explicit AppContext(std::shared_ptr<xpZelvarSDKContext> phone) : phone_(std::move(phone)) {}

  QString getCachePath() const override { return toText(phone_->getCachePath()); }
  int64_t getUin() const override { return static_cast<int64_t>(phone_->getUin()); }
  void traceLog(const QString&, ZelvarLogLevel) override {}
  void sendRequest(const QByteArray& request, const QString& cmd, Response response) override {
    phone_->sendRequest(utf8(cmd), bytes(request), [response](int code, std::string_view body) {
      response(toData(body), code == 0 ? platform::Error() : platform::Error{"link", code, {}, {}});
    });
  }

 private:
  const std::shared_ptr<xpZelvarSDKContext> phone_;
};

}  // namespace

std::shared_ptr<ZelvarSDKContext> appContextOver(std::shared_ptr<xpZelvarSDKContext> phone) {
  return std::make_shared<AppContext>(std::move(phone));
}

}  // namespace facade::testing
