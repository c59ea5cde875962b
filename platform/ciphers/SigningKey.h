#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

typedef struct evp_pkey_st EVP_PKEY;

namespace platform {

/// An Ed25519 key pair. Keys and signatures are raw bytes. Any thread.
class SigningKey {
 public:
  static constexpr size_t kSecretSize = 32;
  static constexpr size_t kSignatureSize = 64;

  /// Any kSecretSize random bytes are a key; none for another size.
  static std::optional<SigningKey> fromSecret(std::string_view secret);

  std::string publicKey() const;
  /// Empty when the library fails.
  std::string sign(std::string_view message) const;
  static bool verify(std::string_view publicKey, std::string_view message,
                     std::string_view signature);

 private:
  explicit SigningKey(EVP_PKEY* key);
  std::shared_ptr<EVP_PKEY> key_;
};

}  // namespace platform
