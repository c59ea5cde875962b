#include "platform/ciphers/SigningKey.h"

#include <openssl/evp.h>

#include "platform/ciphers/UnsignedBytes.h"

namespace platform {
namespace {

constexpr size_t kPublicKeySize = 32;

using Digest = std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)>;

}  // namespace

SigningKey::SigningKey(EVP_PKEY* key) : key_(key, &EVP_PKEY_free) {}

std::optional<SigningKey> SigningKey::fromSecret(std::string_view secret) {
  if (secret.size() != kSecretSize) return std::nullopt;
  EVP_PKEY* const key =
      EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, unsignedBytes(secret), secret.size());
  return key ? std::optional(SigningKey(key)) : std::nullopt;
}

std::string SigningKey::publicKey() const {
  std::string key(kPublicKeySize, '\0');
  size_t size = key.size();
  return EVP_PKEY_get_raw_public_key(key_.get(), unsignedBytes(key), &size) == 1 ? key
                                                                                 : std::string();
}

std::string SigningKey::sign(std::string_view message) const {
  const Digest digest(EVP_MD_CTX_new(), &EVP_MD_CTX_free);
  std::string signature(kSignatureSize, '\0');
  size_t size = signature.size();
  const bool isSigned =
      EVP_DigestSignInit(digest.get(), nullptr, nullptr, nullptr, key_.get()) == 1 &&
      EVP_DigestSign(digest.get(), unsignedBytes(signature), &size, unsignedBytes(message),
                     message.size()) == 1;
  return isSigned ? signature : std::string();
}

bool SigningKey::verify(std::string_view publicKey, std::string_view message,
                        std::string_view signature) {
  if (publicKey.size() != kPublicKeySize) return false;
  const SigningKey signer(EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr,
                                                      unsignedBytes(publicKey), publicKey.size()));
  const Digest digest(EVP_MD_CTX_new(), &EVP_MD_CTX_free);
  return signer.key_ &&
         EVP_DigestVerifyInit(digest.get(), nullptr, nullptr, nullptr, signer.key_.get()) == 1 &&
         EVP_DigestVerify(digest.get(), unsignedBytes(signature), signature.size(),
                          unsignedBytes(message), message.size()) == 1;
}

}  // namespace platform
