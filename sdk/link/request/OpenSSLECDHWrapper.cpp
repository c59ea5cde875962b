#include "sdk/link/request/OpenSSLECDHWrapper.h"

#include <openssl/ec.h>
#include <openssl/evp.h>
#include <openssl/x509.h>

#include "sdk/link/wire/QelLog.h"

namespace {

struct Free {
  void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
  void operator()(EVP_PKEY_CTX* context) const { EVP_PKEY_CTX_free(context); }
};
using Key = std::unique_ptr<EVP_PKEY, Free>;
using Context = std::unique_ptr<EVP_PKEY_CTX, Free>;

Key newPair() {
  const Context context(EVP_PKEY_CTX_new_id(EVP_PKEY_EC, nullptr));
  EVP_PKEY* key = nullptr;
  // Servers expect the curve spelled out, not its name.
  if (!context || EVP_PKEY_keygen_init(context.get()) <= 0 ||
      EVP_PKEY_CTX_set_ec_paramgen_curve_nid(context.get(), NID_X9_62_prime256v1) <= 0 ||
      EVP_PKEY_CTX_set_ec_param_enc(context.get(), OPENSSL_EC_EXPLICIT_CURVE) <= 0 ||
      EVP_PKEY_keygen(context.get(), &key) <= 0) {
    return nullptr;
  }
  return Key(key);
}

}  // namespace

struct OpenSSLECDHWrapper::Pair {
  Key key;
};

OpenSSLECDHWrapper::OpenSSLECDHWrapper() : pair_(std::make_unique<Pair>()) {}

OpenSSLECDHWrapper::~OpenSSLECDHWrapper() = default;

std::string OpenSSLECDHWrapper::getPublicKey() {
  pair_->key = newPair();
  unsigned char* der = nullptr;
  const int size = pair_->key ? i2d_PUBKEY(pair_->key.get(), &der) : 0;
  if (size <= 0) return {};
  std::string bytes(reinterpret_cast<const char*>(der), static_cast<size_t>(size));
  OPENSSL_free(der);
  return bytes;
}

std::string OpenSSLECDHWrapper::getSecretKey(std::string_view peerKey) {
  const Key own = std::move(pair_->key);
  auto der = reinterpret_cast<const unsigned char*>(peerKey.data());
  const Key peer(d2i_PUBKEY(nullptr, &der, static_cast<long>(peerKey.size())));
  if (!own || !peer) {
    qelDebug()("unable to load key");
    return {};
  }
  const Context context(EVP_PKEY_CTX_new(own.get(), nullptr));
  size_t size = 0;
  if (!context || EVP_PKEY_derive_init(context.get()) <= 0 ||
      EVP_PKEY_derive_set_peer(context.get(), peer.get()) <= 0 ||
      EVP_PKEY_derive(context.get(), nullptr, &size) <= 0) {
    return {};
  }
  std::string secret(size, '\0');
  if (EVP_PKEY_derive(context.get(), reinterpret_cast<unsigned char*>(secret.data()), &size) <= 0) {
    return {};
  }
  secret.resize(size);
  return secret;
}
