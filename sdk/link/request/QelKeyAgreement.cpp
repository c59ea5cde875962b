#include "sdk/link/request/QelKeyAgreement.h"

#include "sdk/link/core/QelErrorInfos.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/Tea.h"

int QelKeyAgreement::decrypt(std::string_view serverKey, std::string_view cipher,
                             std::string& plain) {
  constexpr size_t kKeySize = 16;
  const std::string secret = keys_.getSecretKey(serverKey);
  if (secret.size() < kKeySize) {
    qelError()("generate secrect key error");
    return QelErrorCode::KeyAgreementFail;
  }
  plain = ulvo_symmetry_decrypt2(cipher, secret.substr(0, kKeySize)).value_or("");
  if (!plain.empty()) return 0;
  qelError()("ulvo_symmetry_decrypt2 fail.");
  return QelErrorCode::NoBusinessData;
}

int QelKeyAgreement::incomplete(size_t extraSize, size_t cipherSize) {
  qelError()(
      "downstream->BusiBuff.size == 0 || downstream->Extra.size() == 0, BusiBuff.size:%zu, "
      "Extra.size:%zu",
      cipherSize, extraSize);
  return QelErrorCode::NoBusinessData;
}

int QelKeyAgreement::undecodable(const char* why) {
  qelError()("Unpack Extra field error : %s", why);
  return QelErrorCode::KeyAgreementFail;
}
