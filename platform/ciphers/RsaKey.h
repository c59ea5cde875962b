#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

typedef struct evp_pkey_st EVP_PKEY;

namespace platform {

enum class RsaPadding {
  none,  // the data must be as long as the key
  pkcs1,
  oaep,  // with SHA-1; only towards the owner of the private key
};

/// An RSA key, public or whole. Every operation gives none when the key or the data refuses. Any
/// thread.
class RsaKey {
 public:
  static std::optional<RsaKey> generate(int bits);
  /// Any PEM block of a key without a password.
  static std::optional<RsaKey> fromPem(std::string_view text);
  /// A SubjectPublicKeyInfo.
  static std::optional<RsaKey> fromPublicDer(std::string_view bytes);

  /// PKCS #1 blocks. A public key has no private one.
  std::optional<std::string> privatePem() const;
  std::optional<std::string> publicPem() const;
  std::optional<std::string> publicDer() const;
  /// Length of a block in bytes.
  size_t size() const;

  /// To the owner of the private key.
  std::optional<std::string> encrypt(std::string_view plain, RsaPadding padding) const;
  std::optional<std::string> decrypt(std::string_view block, RsaPadding padding) const;
  /// From the owner of the private key to everybody.
  std::optional<std::string> sign(std::string_view plain, RsaPadding padding) const;
  std::optional<std::string> recover(std::string_view block, RsaPadding padding) const;

 private:
  explicit RsaKey(EVP_PKEY* key);
  std::shared_ptr<EVP_PKEY> key_;
};

}  // namespace platform
