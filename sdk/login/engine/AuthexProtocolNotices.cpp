// The part of AuthexProtocol that asks the notice service about a failure.

#include <arpa/inet.h>

#include <algorithm>

#include "sdk/login/engine/AuthexHttpRequest.h"
#include "sdk/login/engine/AuthexProtocol.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/login/store/log/AuthexLog.h"

namespace {

constexpr uint32_t kUsualWaitSeconds = 3;
/// Somebody waits to hear of the failure, and the server's value is untrusted.
constexpr uint32_t kLongestWaitSeconds = 10;

/// 0 for what is no IPv4 address.
uint32_t addressOf(const QString& host) {
  in_addr address{};
  return inet_pton(AF_INET, host.toLatin1().constData(), &address) == 1 ? ntohl(address.s_addr) : 0;
}

}  // namespace

int AuthexProtocol::canGetNoticeInfo() {
  const auto terms = basicTlv<AuthexTlv_0x508>();
  if (terms && !terms->canGetNoticeInfo()) {
    authexInfo("Not get notice info");
    return 0;
  }
  if (std::exchange(haveGetNoticeInfo, true)) return 0;
  authexInfo("need to get notice info");
  const uint32_t seconds = terms && terms->getOutTime() ? terms->getOutTime() : kUsualWaitSeconds;
  return static_cast<int>(std::min(seconds, kLongestWaitSeconds));
}

NoticeRequest AuthexProtocol::noticeRequest(bool isTimeout, uint32_t errorCode) const {
  const AuthexPlatformInfo& platform = *AuthexPlatformInfo::shared();
  NoticeRequest request;
  if (const auto terms = basicTlv<AuthexTlv_0x508>()) request[0x2] = terms->buf;

  AuthexTlv_0x8 language;
  language.dwLocaleID = static_cast<uint32_t>(platform.lang);
  request[0x8] = language.getV();

  const auto stored = basicTlv<AuthexTlv_0x100>();
  AuthexTlv_0x100 wanted = stored ? *stored : AuthexTlv_0x100();
  request[0x200] = Fields::write(addressOf(stInfo_.acHostIp), wanted.dwAppID, wanted.dwSubAppID,
                                 platform.appVer(), uint64_t{pkgHeadUin()},
                                 QString(platform.device.authexIosSdkVer), uint16_t{stInfo_.wCmd},
                                 uint16_t{stInfo_.wSubCmd}, uint8_t{isTimeout}, errorCode);
  return request;
}

void AuthexProtocol::applyNotice(const AuthexErrInfo& error, bool isTimeout, uint32_t errorCode,
                                 std::function<void(const AuthexErrInfo&)> callback) {
  const int timeout = canGetNoticeInfo();
  const QString url = timeout > 0 ? AuthexHttpRequest::getDomainName() : QString();
  if (url.isNull()) return callback(error);
  authexTrace("begin get notice timeout=%d dwReplyCode=0x%x", timeout, cReplyCode_);
  AuthexHttpRequest::startHttpRequest(
      url, noticeRequest(isTimeout, errorCode), timeout,
      [weak = weak_from_this(), reset = resets_, error,
       callback = std::move(callback)](const AuthexHttpRequest::Response& answer) {
        const auto self = weak.lock();
        if (!self || self->resets_ != reset) return;
        const Notice& notice = answer.notice;
        authexInfo("http dict=rsp_code:%d time_used:%d msg:%@", answer.error.code, answer.time_used,
                   notice.msg);
        if (notice.msg.isNull()) return callback(error);
        AuthexErrInfo explained = error;
        explained.wErrorCode = AuthexProtocolResult::notice;
        explained.sErrorMsg = notice.msg;
        if (!notice.title.isNull()) explained.sErrorTitle = notice.title;
        callback(explained);
      });
}
