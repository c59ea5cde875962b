#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

typedef struct evp_pkey_st EVP_PKEY;

namespace platform {

enum class Curve { secp192k1, p256 };

/// A pair of elliptic-curve keys, to agree on a secret with a peer. Any thread.
class EcKeyPair {
 public:
  static std::optional<EcKeyPair> generate(Curve curve);

  /// For a key that outlives the program. None for a text that holds no private key of a curve.
  static std::optional<EcKeyPair> fromPem(std::string_view text);
  std::optional<std::string> privatePem() const;

  enum class Point { compressed, uncompressed };
  /// The public key as a bare point of the curve.
  std::string publicPoint(Point form) const;
  /// The public key as a SubjectPublicKeyInfo that spells out all parameters of the curve and holds
  /// an uncompressed point: the form that peers of the long connection read.
  std::string publicDer() const;

  /// The raw secret shared with the peer: the x of the common point. None for a key that is damaged
  /// or lies on another curve.
  std::optional<std::string> agreeWithPoint(std::string_view peer) const;
  std::optional<std::string> agreeWithDer(std::string_view peer) const;

 private:
  explicit EcKeyPair(EVP_PKEY* key);
  std::optional<std::string> agree(EVP_PKEY* peer) const;
  std::shared_ptr<EVP_PKEY> key_;
};

}  // namespace platform
