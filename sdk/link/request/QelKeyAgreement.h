#pragma once

#include <string>
#include <string_view>

#include "sdk/link/request/OpenSSLECDHWrapper.h"
#include "sdk/tagged/UniAttribute.h"

/// Lets the server encrypt one response so that only we can read it, before there is any ticket: we
/// send a public key, it answers with its own.
class QelKeyAgreement {
 public:
  QelKeyAgreement() : publicKey_(keys_.getPublicKey()) {}

  const std::string& publicKey() const { return publicKey_; }

  /// 0, or the QelErrorCode of what failed. Once.
  int decrypt(std::string_view serverKey, std::string_view cipher, std::string& plain);

  /// The same, for responses whose `Extra` has the server's key in a struct T under the command's
  /// name.
  template <class T>
  int decrypt(std::string_view extra, const std::string& command, std::string_view cipher,
              std::string& plain) {
    if (extra.empty() || cipher.empty()) return incomplete(extra.size(), cipher.size());
    T response;
    try {
      qelgask::UniAttribute attributes;
      attributes.decode(extra);
      attributes.get(command, response);
    } catch (const std::exception& error) {
      return undecodable(error.what());
    }
    return decrypt(response.public_serverkey, cipher, plain);
  }

 private:
  static int incomplete(size_t extraSize, size_t cipherSize);
  static int undecodable(const char* why);

  OpenSSLECDHWrapper keys_;
  const std::string publicKey_;
};
