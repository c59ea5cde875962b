#pragma once

#include <optional>
#include <string>

namespace webnet {

/// The key of one envelope request, and the query that tells the server about it.
struct RXGaskEncryptKey {
  std::string aesKey;
  std::string query;
};

/// The envelope server's key exchange: the first request carries a new AES key, wrapped; later ones
/// carry the token that the server gave for it. Token and key lie in the keychain. Any thread.
namespace RXGaskEncrypt {

/// nullopt when a new key is needed and cannot be wrapped.
std::optional<RXGaskEncryptKey> generateEncryptKey();
void saveGaskToken(const std::string& token, const std::string& aesKey, int64_t maxAgeSeconds);
void removeGaskTokenInfo();

}  // namespace RXGaskEncrypt
}  // namespace webnet
