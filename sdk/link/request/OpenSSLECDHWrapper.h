#pragma once

#include <memory>
#include <string>
#include <string_view>

/// One side of a key agreement on the curve P-256: a fresh key pair that serves once. Public keys
/// are DER SubjectPublicKeyInfo.
class OpenSSLECDHWrapper {
 public:
  OpenSSLECDHWrapper();
  ~OpenSSLECDHWrapper();

  /// Makes a new pair in place of the old one. Empty on failure.
  std::string getPublicKey();
  /// The raw shared secret, 32 bytes; the pair is then gone. Empty when the other's key cannot be
  /// read or there is no pair.
  std::string getSecretKey(std::string_view peerKey);

 private:
  struct Pair;
  std::unique_ptr<Pair> pair_;
};
