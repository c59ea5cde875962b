#include "sdk/login/engine/ReplyCodes.h"

#include <map>

#include "sdk/login/engine/AuthexSelfCallBackProcotol.h"

namespace {

using namespace AuthexProtocolResult;
using enum ReplyMeaning::Outcome;

ReplyMeaning correct(const char* logText, AuthexWordingKey wording) {
  return {logText, failed, refused, wording, true};
}

}  // namespace

const ReplyMeaning& meaningOfReplyCode(int code) {
  static const std::map<int, ReplyMeaning> meanings = {
      {0, {"SERVER_RETURN_SUCCESS", success}},
      {1, correct("SERVER_RETURN_PWD_ERROR", kWordingAccountOrPasswordError)},
      {2, {"Need pic", picture}},
      {3, {"Need challenge", challenge}},
      {5, correct("SERVER_RETURN_ACCOUNT_ERROR", kWordingNeedCurrectAccount)},
      {6, {"SERVER_RETURN_INFO_ERROR", failed, otherRefusal, kWordingTryLater}},
      {9, correct("SERVER_RETURN_OPERATE_TIMEOUT", kWordingLoginFailedAndTry)},
      {10, {"FREQUENCY LIMIT", failed, networkError, kWordingNetTimeOutAndTry}},
      {12, correct("SERVER_RETURN_NEED_NAME", kWordingAccountOrPasswordError)},
      {15, correct("SERVER_RETURN_A2_TIME_OUT", kWordingLongTimeNoSee)},
      {16, correct("SERVER_RETURN_TGTGT_TIME_OUT", kWordingLongTimeNoSee)},
      {18, correct("SERVER_RETURN_UIN_ERROR", kWordingNeedCurrectAccount)},
      {43, correct("SERVER_RETURN_NOT_CFT", kWordingAccountOrPasswordError)},
      {44, correct("SERVER_RETURN_REJECTED_CFT", kWordingAccountOrPasswordError)},
      {154, {"TIME OUT", failed, networkError, kWordingNetTimeOutAndTry}},
      {155, correct("SERVER_RETURN_OPERATE_TIMEOUT", kWordingLoginFailedAndTry)},
      // Fails when the reply names no phone.
      {160, {"Need inputSmsCode", smsCode, otherRefusal, kWordingLoginFailed}},
      {161, {"SERVER_RETURN_SMS_CODE_FEQ_LMT", error, smsNotSent, kWordingSmsLimitedAndTry}},
      {162, {"SERVER_RETURN_SMS_CODE_GET_FLD", error, smsNotSent, kWordingSmsGetErrAndTry}},
      {163, {"inputSmsCode ERROR", error, wrongSmsCode, kWordingSmsErrAndTry, false, 163}},
      {176, correct("SERVER_RETURN_NAME_UIN_CHGE", kWordingAccountOrPasswordError)},
      {180,
       {"SERVER_RETURN_ECDH_DISABLE, disable ECDH", failed, ecdhDisabled, kWordingTryLater, false,
        256}},
      {204, {"SERVER_RETURN_DISCUSS_SEC_GUID", secGuid}},
      {208, {"SmsVerifyLogin need inputSMScheck", smsLoginCode}},
      {216,
       {"SERVER_RETURN_PHONE_ERROR_BY_SMS_VERIFY_LOGIN ERROR", error, wrongSmsLoginCode,
        kWordingSmsErrAndTry, false, 81}},
      {220, {"devlock verify", error, devLockVerify}},
      {257, {"Get Notice Info callback", failed, notice}},
  };
  static const ReplyMeaning other{"OTHER ERROR", failed, otherRefusal, kWordingLoginFailed};
  const auto found = meanings.find(code);
  return found == meanings.end() ? other : found->second;
}
