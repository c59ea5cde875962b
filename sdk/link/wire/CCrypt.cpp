#include "sdk/link/wire/CCrypt.h"

#include "base/Digest.h"
#include "sdk/runtime/Tea.h"

namespace QELXP {

void CCrypt::SetArith(uint8_t encryption, uint8_t decryption) {
  encryption_ = encryption;
  decryption_ = decryption;
}

void CCrypt::SetKey(std::string_view key) {
  if (key.size() == key_.size()) key_ = key;
}

size_t CCrypt::FindEncryptSize(size_t plainSize) const {
  if (encryption_ > 1) return 0;
  return (plainSize + 10 + 7) / 8 * 8;
}

std::string CCrypt::Encrypt(std::string_view plain) const {
  return encryption_ == 0 ? ulvo_symmetry_encrypt2(plain, key_) : std::string();
}

std::optional<std::string> CCrypt::Decrypt(std::string_view cipher) const {
  if (decryption_ != 0) return std::nullopt;
  return ulvo_symmetry_decrypt2(cipher, key_);
}

std::string CCrypt::Md5Hash(std::string_view bytes) {
  return base::md5(bytes);
}

}  // namespace QELXP
