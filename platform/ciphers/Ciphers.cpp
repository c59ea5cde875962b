// RC4 is only reachable by its own calls, unless a whole legacy provider is loaded.
#define OPENSSL_SUPPRESS_DEPRECATED
#include "platform/ciphers/Ciphers.h"

#include <openssl/evp.h>
#include <openssl/rc4.h>

#include <memory>

#include "base/RandomSource.h"
#include "platform/ciphers/UnsignedBytes.h"

namespace platform {
namespace {

using Context = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;

constexpr size_t kNonceSize = 12;
constexpr size_t kTagSize = 16;

const EVP_CIPHER* find(Cipher cipher, size_t keySize, bool chained) {
  if (cipher == Cipher::des || cipher == Cipher::tripleDes) {
    return chained ? EVP_des_ede3_cbc() : EVP_des_ede3_ecb();
  }
  switch (keySize) {
    case 16:
      return chained ? EVP_aes_128_cbc() : EVP_aes_128_ecb();
    case 24:
      return chained ? EVP_aes_192_cbc() : EVP_aes_192_ecb();
    case 32:
      return chained ? EVP_aes_256_cbc() : EVP_aes_256_ecb();
    default:
      return nullptr;
  }
}

std::optional<std::string> run(bool encrypts, Cipher cipher, std::string_view key,
                               std::string_view bytes, const CipherMode& mode) {
  // Triple DES under three times the same key is single DES.
  std::string fullKey(key);
  if (cipher == Cipher::des) fullKey = fullKey + fullKey + fullKey;
  const EVP_CIPHER* const kind = find(cipher, fullKey.size(), !mode.vector.empty());
  if (!kind || fullKey.size() != static_cast<size_t>(EVP_CIPHER_get_key_length(kind)) ||
      mode.vector.size() != static_cast<size_t>(EVP_CIPHER_get_iv_length(kind))) {
    return std::nullopt;
  }
  const Context context(EVP_CIPHER_CTX_new(), &EVP_CIPHER_CTX_free);
  std::string result(bytes.size() + EVP_MAX_BLOCK_LENGTH, '\0');
  int size = 0;
  int last = 0;
  const bool ok = EVP_CipherInit_ex(context.get(), kind, nullptr, unsignedBytes(fullKey),
                                    unsignedBytes(mode.vector), encrypts) &&
                  EVP_CIPHER_CTX_set_padding(context.get(), mode.padded) &&
                  EVP_CipherUpdate(context.get(), unsignedBytes(result), &size,
                                   unsignedBytes(bytes), static_cast<int>(bytes.size())) &&
                  EVP_CipherFinal_ex(context.get(), unsignedBytes(result) + size, &last);
  if (!ok) return std::nullopt;
  result.resize(static_cast<size_t>(size + last));
  return result;
}

}  // namespace

std::optional<std::string> encrypt(Cipher cipher, std::string_view key, std::string_view plain,
                                   const CipherMode& mode) {
  return run(true, cipher, key, plain, mode);
}

std::optional<std::string> decrypt(Cipher cipher, std::string_view key, std::string_view packed,
                                   const CipherMode& mode) {
  return run(false, cipher, key, packed, mode);
}

std::optional<std::string> rc4(std::string_view key, std::string_view bytes) {
  if (key.empty() || key.size() > 256) return std::nullopt;
  RC4_KEY state;
  RC4_set_key(&state, static_cast<int>(key.size()), unsignedBytes(key));
  std::string result(bytes.size(), '\0');
  RC4(&state, bytes.size(), unsignedBytes(bytes), unsignedBytes(result));
  return result;
}

std::optional<std::string> seal(std::string_view key, std::string_view plain) {
  std::string sealed(kNonceSize + plain.size() + kTagSize, '\0');
  if (key.size() != 32 || !base::random().fill(sealed.data(), kNonceSize)) return std::nullopt;
  const Context context(EVP_CIPHER_CTX_new(), &EVP_CIPHER_CTX_free);
  unsigned char* const to = unsignedBytes(sealed) + kNonceSize;
  int size = 0;
  const bool ok =
      EVP_EncryptInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, unsignedBytes(key),
                         unsignedBytes(sealed)) &&
      EVP_EncryptUpdate(context.get(), to, &size, unsignedBytes(plain),
                        static_cast<int>(plain.size())) &&
      EVP_EncryptFinal_ex(context.get(), to + size, &size) &&
      EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_AEAD_GET_TAG, kTagSize, to + plain.size());
  return ok ? std::optional(sealed) : std::nullopt;
}

std::optional<std::string> unseal(std::string_view key, std::string_view sealed) {
  if (key.size() != 32 || sealed.size() < kNonceSize + kTagSize) return std::nullopt;
  std::string tag(sealed.substr(sealed.size() - kTagSize));
  const std::string_view packed = sealed.substr(kNonceSize, sealed.size() - kNonceSize - kTagSize);
  std::string plain(packed.size(), '\0');
  const Context context(EVP_CIPHER_CTX_new(), &EVP_CIPHER_CTX_free);
  int size = 0;
  const bool ok =
      EVP_DecryptInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, unsignedBytes(key),
                         unsignedBytes(sealed)) &&
      EVP_DecryptUpdate(context.get(), unsignedBytes(plain), &size, unsignedBytes(packed),
                        static_cast<int>(packed.size())) &&
      EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_AEAD_SET_TAG, kTagSize, unsignedBytes(tag)) &&
      EVP_DecryptFinal_ex(context.get(), unsignedBytes(plain) + size, &size) > 0;
  return ok ? std::optional(plain) : std::nullopt;
}

}  // namespace platform
