#include "platform/ciphers/EcKeyPair.h"

#include <openssl/core_names.h>
#include <openssl/ec.h>
#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/x509.h>

#include "platform/ciphers/UnsignedBytes.h"

namespace platform {
namespace {

using Key = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;

using Buffer = std::unique_ptr<BIO, decltype(&BIO_free)>;

}  // namespace

EcKeyPair::EcKeyPair(EVP_PKEY* key) : key_(key, &EVP_PKEY_free) {}

std::optional<EcKeyPair> EcKeyPair::generate(Curve curve) {
  EVP_PKEY* const key = EVP_EC_gen(curve == Curve::p256 ? "prime256v1" : "secp192k1");
  return key ? std::optional(EcKeyPair(key)) : std::nullopt;
}

std::optional<EcKeyPair> EcKeyPair::fromPem(std::string_view text) {
  const Buffer source(BIO_new_mem_buf(text.data(), static_cast<int>(text.size())), &BIO_free);
  // An empty password instead of a question at the terminal.
  char noPassword[] = "";
  Key key(PEM_read_bio_PrivateKey(source.get(), nullptr, nullptr, noPassword), &EVP_PKEY_free);
  if (!key || !EVP_PKEY_is_a(key.get(), "EC")) return std::nullopt;
  return EcKeyPair(key.release());
}

std::optional<std::string> EcKeyPair::privatePem() const {
  const Buffer text(BIO_new(BIO_s_mem()), &BIO_free);
  if (!PEM_write_bio_PrivateKey(text.get(), key_.get(), nullptr, nullptr, 0, nullptr, nullptr)) {
    return std::nullopt;
  }
  char* bytes = nullptr;
  const auto size = static_cast<size_t>(BIO_get_mem_data(text.get(), &bytes));
  return std::string(bytes, size);
}

std::string EcKeyPair::publicPoint(Point form) const {
  const Key copy(EVP_PKEY_dup(key_.get()), &EVP_PKEY_free);
  EVP_PKEY_set_utf8_string_param(copy.get(), OSSL_PKEY_PARAM_EC_POINT_CONVERSION_FORMAT,
                                 form == Point::compressed
                                     ? OSSL_PKEY_EC_POINT_CONVERSION_FORMAT_COMPRESSED
                                     : OSSL_PKEY_EC_POINT_CONVERSION_FORMAT_UNCOMPRESSED);
  std::string point(200, '\0');
  size_t size = 0;
  EVP_PKEY_get_octet_string_param(copy.get(), OSSL_PKEY_PARAM_PUB_KEY, unsignedBytes(point),
                                  point.size(), &size);
  point.resize(size);
  return point;
}

std::string EcKeyPair::publicDer() const {
  const Key copy(EVP_PKEY_dup(key_.get()), &EVP_PKEY_free);
  EVP_PKEY_set_utf8_string_param(copy.get(), OSSL_PKEY_PARAM_EC_ENCODING,
                                 OSSL_PKEY_EC_ENCODING_EXPLICIT);
  unsigned char* bytes = nullptr;
  const int size = i2d_PUBKEY(copy.get(), &bytes);
  if (size <= 0) return {};
  std::string der(reinterpret_cast<char*>(bytes), static_cast<size_t>(size));
  OPENSSL_free(bytes);
  return der;
}

std::optional<std::string> EcKeyPair::agreeWithPoint(std::string_view peer) const {
  const Key key(EVP_PKEY_new(), &EVP_PKEY_free);
  const bool ok = !peer.empty() && EVP_PKEY_copy_parameters(key.get(), key_.get()) > 0 &&
                  EVP_PKEY_set1_encoded_public_key(key.get(), unsignedBytes(peer), peer.size()) > 0;
  return ok ? agree(key.get()) : std::nullopt;
}

std::optional<std::string> EcKeyPair::agreeWithDer(std::string_view peer) const {
  const unsigned char* place = unsignedBytes(peer);
  const Key key(d2i_PUBKEY(nullptr, &place, static_cast<long>(peer.size())), &EVP_PKEY_free);
  return key ? agree(key.get()) : std::nullopt;
}

std::optional<std::string> EcKeyPair::agree(EVP_PKEY* peer) const {
  const std::unique_ptr<EVP_PKEY_CTX, decltype(&EVP_PKEY_CTX_free)> context(
      EVP_PKEY_CTX_new(key_.get(), nullptr), &EVP_PKEY_CTX_free);
  std::string secret(100, '\0');
  size_t size = secret.size();
  const bool ok = EVP_PKEY_derive_init(context.get()) > 0 &&
                  EVP_PKEY_derive_set_peer(context.get(), peer) > 0 &&
                  EVP_PKEY_derive(context.get(), unsignedBytes(secret), &size) > 0;
  if (!ok) return std::nullopt;
  secret.resize(size);
  return secret;
}

}  // namespace platform
