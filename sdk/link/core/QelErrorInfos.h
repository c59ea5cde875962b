#pragma once

#include <cstdint>
#include <string>

/// The link's own error codes; the server has others.
namespace QelErrorCode {
inline constexpr int InvalidParameter = -101;
inline constexpr int RequestTimeout = -601;
inline constexpr int NetworkNotReachable = -602;
inline constexpr int NeedRelogin = -603;
inline constexpr int UnpackError = -604;
inline constexpr int SendFail = -605;
inline constexpr int SendTimeout = -621;
inline constexpr int ReceiveTimeout = -622;
inline constexpr int OpenSessionFail = -631;
inline constexpr int OpenSessionFailInBackground = -632;
inline constexpr int InTestMode = -637;
inline constexpr int CannotComplete = -804;
inline constexpr int NoCollaborator = -805;
inline constexpr int NoBusinessData = -807;
inline constexpr int SessionBroken = -808;
inline constexpr int Cancelled = -809;
inline constexpr int ServerRefused = -810;
inline constexpr int KeyAgreementFail = -913;
inline constexpr int AuthenticationFail = -915;
inline constexpr int BusinessRefused = -5069;
}  // namespace QelErrorCode

/// How an operation failed, for its callback: the link's code, the server's and the business's, and
/// what the application is told of them.
struct QelErrorInfos {
  int32_t sdkCode = 0;
  int32_t qelCode = 0;
  int32_t bizCode = 0;
  std::string sdkMsg;
  /// The server's own message, when it sent some.
  std::string qelMsg;
  std::string bizMsg;
  /// The public code and the raw one behind it.
  int32_t cloudQelCode = 0;
  int32_t cloudQelSubCode = 0;
  std::string cloudQelMsg;
  std::string cloudQelSubMsg;

  std::string description() const;
};

/// Fills the texts and public codes from the three codes. The server's code wins over the link's,
/// and its message over ours.
void BuildErrorInfo(QelErrorInfos& infos);
QelErrorInfos BuildErrorInfo(int sdkCode);

/// What a pair of codes is called in public: an application sees only this. Domain, code and text
/// are empty when both codes are 0.
struct tQelError {
  std::string domain;
  int32_t code = 0;
  std::string desc;
};
inline constexpr const char* QelDomainQelError = "QelDomainQelError";
inline constexpr const char* QelDomainSDKError = "QelDomainSDKError";

/// A description given wins over the table's.
tQelError BuildQelError(int sdkCode, int qelCode, const std::string& desc);
/// The raw code behind it, without a text.
tQelError BuildQelSubError(int sdkCode, int qelCode);
