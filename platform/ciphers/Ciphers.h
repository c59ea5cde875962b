#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace platform {

/// The symmetric ciphers that the client's peers speak. Keys have the cipher's exact length; every
/// function gives none when the key, the data or the library refuses. Any thread.

enum class Cipher {
  aes,        // keys of 16, 24 or 32 bytes
  des,        // 8
  tripleDes,  // 24
};

struct CipherMode {
  /// 8 bytes for DES and 16 for AES chain the blocks; without a vector each stands alone.
  std::string_view vector = {};
  /// PKCS #7. Without it the data must fill its blocks.
  bool padded = true;
};

std::optional<std::string> encrypt(Cipher cipher, std::string_view key, std::string_view plain,
                                   const CipherMode& mode = {});
std::optional<std::string> decrypt(Cipher cipher, std::string_view key, std::string_view packed,
                                   const CipherMode& mode = {});

/// RC4 is its own inverse.
std::optional<std::string> rc4(std::string_view key, std::string_view bytes);

/// For our own files: hides the bytes and shows any change to them. The key has 32 random bytes.
std::optional<std::string> seal(std::string_view key, std::string_view plain);
std::optional<std::string> unseal(std::string_view key, std::string_view sealed);

}  // namespace platform
