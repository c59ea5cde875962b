#include "platform/ciphers/RsaKey.h"

#include <openssl/encoder.h>
#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/rsa.h>
#include <openssl/x509.h>

#include "platform/ciphers/UnsignedBytes.h"

namespace platform {
namespace {

using Begin = int (*)(EVP_PKEY_CTX*);
using Operation = int (*)(EVP_PKEY_CTX*, unsigned char*, size_t*, const unsigned char*, size_t);

int toNumber(RsaPadding padding) {
  switch (padding) {
    case RsaPadding::none:
      return RSA_NO_PADDING;
    case RsaPadding::pkcs1:
      return RSA_PKCS1_PADDING;
    case RsaPadding::oaep:
      return RSA_PKCS1_OAEP_PADDING;
  }
  return 0;
}

std::optional<std::string> transform(EVP_PKEY* key, Begin begin, Operation operation,
                                     std::string_view bytes, RsaPadding padding) {
  const std::unique_ptr<EVP_PKEY_CTX, decltype(&EVP_PKEY_CTX_free)> context(
      EVP_PKEY_CTX_new(key, nullptr), &EVP_PKEY_CTX_free);
  size_t size = static_cast<size_t>(EVP_PKEY_get_size(key));
  std::string result(size, '\0');
  const bool ok = context && begin(context.get()) > 0 &&
                  EVP_PKEY_CTX_set_rsa_padding(context.get(), toNumber(padding)) > 0 &&
                  operation(context.get(), unsignedBytes(result), &size, unsignedBytes(bytes),
                            bytes.size()) > 0;
  if (!ok) return std::nullopt;
  result.resize(size);
  return result;
}

std::optional<std::string> write(EVP_PKEY* key, int parts, const char* form,
                                 const char* structure) {
  const std::unique_ptr<OSSL_ENCODER_CTX, decltype(&OSSL_ENCODER_CTX_free)> encoder(
      OSSL_ENCODER_CTX_new_for_pkey(key, parts, form, structure, nullptr), &OSSL_ENCODER_CTX_free);
  unsigned char* bytes = nullptr;
  size_t size = 0;
  if (!encoder || OSSL_ENCODER_to_data(encoder.get(), &bytes, &size) <= 0) return std::nullopt;
  std::string result(reinterpret_cast<char*>(bytes), size);
  OPENSSL_clear_free(bytes, size);
  return result;
}

}  // namespace

RsaKey::RsaKey(EVP_PKEY* key) : key_(key, &EVP_PKEY_free) {}

std::optional<RsaKey> RsaKey::generate(int bits) {
  EVP_PKEY* const key = EVP_RSA_gen(static_cast<unsigned>(bits));
  return key ? std::optional(RsaKey(key)) : std::nullopt;
}

std::optional<RsaKey> RsaKey::fromPem(std::string_view text) {
  const std::unique_ptr<BIO, decltype(&BIO_free)> source(
      BIO_new_mem_buf(text.data(), static_cast<int>(text.size())), &BIO_free);
  // An empty password instead of a question at the terminal.
  char noPassword[] = "";
  EVP_PKEY* key = nullptr;
  if (text.find("PRIVATE KEY") != std::string_view::npos) {
    key = PEM_read_bio_PrivateKey(source.get(), nullptr, nullptr, noPassword);
  } else {
    key = PEM_read_bio_PUBKEY(source.get(), nullptr, nullptr, noPassword);
  }
  if (!key) return std::nullopt;
  RsaKey result(key);
  return EVP_PKEY_is_a(key, "RSA") ? std::optional(result) : std::nullopt;
}

std::optional<RsaKey> RsaKey::fromPublicDer(std::string_view bytes) {
  const unsigned char* place = unsignedBytes(bytes);
  EVP_PKEY* const key = d2i_PUBKEY(nullptr, &place, static_cast<long>(bytes.size()));
  if (!key) return std::nullopt;
  RsaKey result(key);
  return EVP_PKEY_is_a(key, "RSA") ? std::optional(result) : std::nullopt;
}

std::optional<std::string> RsaKey::privatePem() const {
  return write(key_.get(), EVP_PKEY_KEYPAIR, "PEM", "type-specific");
}
std::optional<std::string> RsaKey::publicPem() const {
  return write(key_.get(), EVP_PKEY_PUBLIC_KEY, "PEM", "type-specific");
}
std::optional<std::string> RsaKey::publicDer() const {
  return write(key_.get(), EVP_PKEY_PUBLIC_KEY, "DER", "SubjectPublicKeyInfo");
}

size_t RsaKey::size() const {
  return static_cast<size_t>(EVP_PKEY_get_size(key_.get()));
}

std::optional<std::string> RsaKey::encrypt(std::string_view plain, RsaPadding padding) const {
  return transform(key_.get(), &EVP_PKEY_encrypt_init, &EVP_PKEY_encrypt, plain, padding);
}
std::optional<std::string> RsaKey::decrypt(std::string_view block, RsaPadding padding) const {
  return transform(key_.get(), &EVP_PKEY_decrypt_init, &EVP_PKEY_decrypt, block, padding);
}
std::optional<std::string> RsaKey::sign(std::string_view plain, RsaPadding padding) const {
  return transform(key_.get(), &EVP_PKEY_sign_init, &EVP_PKEY_sign, plain, padding);
}
std::optional<std::string> RsaKey::recover(std::string_view block, RsaPadding padding) const {
  return transform(key_.get(), &EVP_PKEY_verify_recover_init, &EVP_PKEY_verify_recover, block,
                   padding);
}

}  // namespace platform
