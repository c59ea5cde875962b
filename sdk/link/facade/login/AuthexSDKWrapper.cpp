#include "sdk/link/facade/login/AuthexSDKWrapper.h"

#include <mutex>

#include "base/Format.h"
#include "base/Process.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/text/Text.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/login/facade/AuthexSdk_v2.h"
#include "sdk/login/store/LoginDeployment.h"

class AuthexSDKWrapper::LogSink final : public AuthexLogProtocol_v2 {
 public:
  void log(const char* file, const char* func, int line, const QString& msg) override {
    if (!base::logs(base::LogLevel::info)) return;
    base::logInfo("authex",
                  base::format("[%s:%d][%s]%s", qUtf8Printable(platform::lastPathComponent(file)),
                               line, func, qUtf8Printable(msg)));
  }

  void loginInfo(const QVariantMap& record) override {
    qelInfo()("finish login. infoDic:%s.", qUtf8Printable(platform::describe(record)));
    std::unique_lock lock(mutex_);
    const auto receiver = receiver_.lock();
    lock.unlock();
    if (receiver) receiver->loginInfo(record);
  }

  void setReceiver(std::weak_ptr<AuthexLogProtocol_v2> receiver) {
    const std::lock_guard lock(mutex_);
    receiver_ = std::move(receiver);
  }

 private:
  std::mutex mutex_;
  std::weak_ptr<AuthexLogProtocol_v2> receiver_;
};

const std::shared_ptr<AuthexSDKWrapper>& AuthexSDKWrapper::sharedInstance() {
  return base::shared<AuthexSDKWrapper>();
}

AuthexSDKWrapper::AuthexSDKWrapper()
    : serviceAppid_(static_cast<uint32_t>(platform::deployment()->number("login.appid"))),
      sink_(std::make_shared<LogSink>()) {
  base::shared<LoginDeployment>()->set(*platform::deployment());
  authexSDK_ = AuthexSdk_v2::initWithBasicInfo_v2("1.0.0.0", sink_);
  authexSDK_->setLogLevel(3);
}

void AuthexSDKWrapper::setRecordReceiver(std::weak_ptr<AuthexLogProtocol_v2> receiver) {
  sink_->setReceiver(std::move(receiver));
}
