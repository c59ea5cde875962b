#include "sdk/link/facade/login/QelWidLoginManagerImpl.h"

#include "platform/foundation/queues/Queue.h"
#include "sdk/link/login/QelWidLoginManager.h"
#include "sdk/link/universal/QelUniversalSDK.h"

namespace {

/// Ends a bind or unbind request on the queue that asked.
template <class Callback>
class BindCallback final : public Callback {
 public:
  explicit BindCallback(QelWidLoginManagerImpl::Completion completion)
      : completion_(std::move(completion)) {}

  void didBindSuccess() { finish({}); }
  void didUnbindSuccess() { finish({}); }
  void didBindFail(const QelErrorInfos& error) { fail(error); }
  void didUnbindFail(const QelErrorInfos& error) { fail(error); }

 private:
  void fail(const QelErrorInfos& error) {
    const int sdkCode = error.sdkCode != 0 ? error.sdkCode : -1;
    finish({QelDomainQelError, error.cloudQelCode != 0 ? error.cloudQelCode : sdkCode,
            QString::fromStdString(error.cloudQelMsg)});
  }
  void finish(const platform::Error& error) {
    if (completion_) caller_.async([completion = completion_, error] { completion(error); });
  }

  const QelWidLoginManagerImpl::Completion completion_;
  const platform::Queue caller_ = platform::Queue::current();
};

}  // namespace

void QelWidLoginManagerImpl::bind(const QString& uid, Completion completion) {
  sdkInstance_->bind(uid.toStdString(),
                     std::make_shared<BindCallback<QelBindCallback>>(std::move(completion)));
}

void QelWidLoginManagerImpl::unbind(const QString& uid, Completion completion) {
  sdkInstance_->unbind(uid.toStdString(),
                       std::make_shared<BindCallback<QelUnbindCallback>>(std::move(completion)));
}

int64_t QelWidLoginManagerImpl::wid() const {
  const auto installation = std::dynamic_pointer_cast<QelWidLoginManager>(underlying());
  return installation ? installation->getWid() : 0;
}

bool QelWidLoginManagerImpl::isBound(const QString& uid) const {
  const auto core = underlying();
  return core && !uid.isEmpty() && uid.toStdString() == core->getUid();
}

QelLoginState QelWidLoginManagerImpl::getUserLoginState(const QString& uid) const {
  return isBound(uid) ? QelLoginState::Online : QelLoginState::OffLine;
}

void QelWidLoginManagerImpl::clearLoginInfo(const QString& uid) {
  if (isBound(uid)) underlying()->clearLoginInfo(underlying()->getUin());
}
