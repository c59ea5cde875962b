#include "service/content/Signer.h"

#include <openssl/crypto.h>

#include <stdexcept>

#include "base/Digest.h"
#include "base/Files.h"
#include "base/RandomSource.h"

namespace service {
namespace {

constexpr size_t kSignatureSize = 20;
constexpr size_t kSecretSize = 32;

}  // namespace

Signer::Signer(const std::filesystem::path& secretFile) {
  secret_ = base::readFile(secretFile, 1024).value_or("");
  if (secret_.size() == kSecretSize) return;
  secret_.resize(kSecretSize);
  if (!base::random().fill(secret_.data(), secret_.size()) ||
      !base::replaceFile(secretFile, secret_)) {
    throw std::runtime_error("cannot make the secret " + secretFile.string());
  }
}

std::string Signer::signature(std::string_view purpose, std::string_view text) const {
  return base::hmacSha1(secret_, std::string(purpose) + '\0' + std::string(text));
}

std::string Signer::seal(std::string_view purpose, std::string_view text) const {
  return signature(purpose, text) + std::string(text);
}

std::optional<std::string> Signer::open(std::string_view purpose, std::string_view sealed) const {
  if (sealed.size() < kSignatureSize) return std::nullopt;
  const std::string_view text = sealed.substr(kSignatureSize);
  const std::string expected = signature(purpose, text);
  if (CRYPTO_memcmp(expected.data(), sealed.data(), kSignatureSize) != 0) return std::nullopt;
  return std::string(text);
}

}  // namespace service
