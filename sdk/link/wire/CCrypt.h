#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace QELXP {

/// The chained TEA under a key of its own, and MD5: for login data that the platform keeps. One
/// caller at a time. The app does not use it yet.
class CCrypt {
 public:
  /// Codes of the ciphers used in either direction; 0 is the chained TEA, others do nothing.
  void SetArith(uint8_t encryption, uint8_t decryption);
  /// Keeps the old key unless the new one has 16 bytes.
  void SetKey(std::string_view key);

  /// Of the cipher text for so many plain bytes; 0 for an unknown cipher.
  size_t FindEncryptSize(size_t plainSize) const;
  /// Empty when the cipher does nothing.
  std::string Encrypt(std::string_view plain) const;
  std::optional<std::string> Decrypt(std::string_view cipher) const;

  static std::string Md5Hash(std::string_view bytes);

 private:
  uint8_t encryption_ = 1;
  uint8_t decryption_ = 0;
  std::string key_ = std::string(16, '\0');
};

}  // namespace QELXP
