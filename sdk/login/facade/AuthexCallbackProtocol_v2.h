#pragma once

#include <QList>
#include <QVariantMap>

#include "platform/foundation/text/Url.h"
#include "sdk/login/store/AuthexErrInfo.h"
#include "sdk/login/store/AuthexUserInfo.h"
#include "sdk/login/store/device/AuthexMbPhoneInfo.h"
#include "sdk/login/store/tickets/MemSig.h"

class AuthexSdk_v2;

/// What the login SDK tells its host: on the main queue, in order, and after its own bookkeeping,
/// so that the host may call it again at once. `tag` names the login. Held weakly.
class AuthexCallbackProtocol_v2 {
 public:
  virtual ~AuthexCallbackProtocol_v2() = default;

  // Each of these ends its login.

  /// `sigs` holds one new ticket of each type. All tickets are on the disk by now.
  virtual void loginSuccessSig_v2(AuthexSdk_v2&, const QList<MemSig>& /*sigs*/,
                                  const AuthexUserInfo&, int64_t /*tag*/) {}
  virtual void loginFailed_v2(AuthexSdk_v2&, int /*result*/, const AuthexErrInfo&,
                              int64_t /*tag*/) {}
  virtual void SmsVerifyLoginFailed_v2(AuthexSdk_v2&, int /*result*/, const AuthexErrInfo&,
                                       int64_t /*tag*/) {}
  /// Opening the link takes the answer back to the app that asked for the login.
  virtual void quickLoginEnd_v2(AuthexSdk_v2&, const platform::Url&, int64_t /*tag*/) {}
  virtual void quickLoginFailed_v2(AuthexSdk_v2&, int /*result*/, const AuthexErrInfo&,
                                   int64_t /*tag*/) {}

  // After each of these the login waits for the host to go on, or to reset it.

  /// Any of the others that the host does not override.
  virtual void unsupportedDemand(AuthexSdk_v2&, int64_t /*tag*/) {}
  /// `wording` holds the reason under "pic_reason".
  virtual void showPicture_v2(AuthexSdk_v2& sdk, const QByteArray& /*picData*/,
                              const QVariantMap& /*wording*/, int64_t tag) {
    unsupportedDemand(sdk, tag);
  }
  virtual void showWebVerify(AuthexSdk_v2& sdk, const QString& /*url*/, int64_t tag) {
    unsupportedDemand(sdk, tag);
  }
  virtual void inputSmsCode_v2(AuthexSdk_v2& sdk, const AuthexMbPhoneInfo&, int64_t tag) {
    unsupportedDemand(sdk, tag);
  }
  virtual void inputSmsCodeError_v2(AuthexSdk_v2& sdk, const AuthexErrInfo&, int64_t tag) {
    unsupportedDemand(sdk, tag);
  }
  virtual void inputSmsCodeBySmsVerifyLogin_V2(AuthexSdk_v2& sdk, uint16_t /*msgCnt*/,
                                               uint16_t /*timeout*/, const QString& /*msg*/,
                                               int64_t tag) {
    unsupportedDemand(sdk, tag);
  }
  virtual void inputSmsCodeErrorBySmsVerifyLogin_V2(AuthexSdk_v2& sdk, const AuthexErrInfo&,
                                                    int64_t tag) {
    unsupportedDemand(sdk, tag);
  }
  /// Go on with getUserSigAndBasicInfoBySmsVerifyLoginReg_v2().
  virtual void SmsCodeSuccessBySmsVerifyLogin_V2(AuthexSdk_v2& sdk, int64_t tag) {
    unsupportedDemand(sdk, tag);
  }
};
