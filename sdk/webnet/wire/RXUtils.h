#pragma once

#include <QString>
#include <optional>
#include <string>

#include "platform/ciphers/RsaKey.h"

/// The library's URL helpers and the ciphers of its servers: ECB with PKCS #7 throughout. Any
/// thread.
namespace webnet::RXUtils {

/// The peer chooses how large a body becomes when it is inflated, and a list of empty records takes
/// many times its size once it is read.
inline constexpr size_t kMostInflatedBytes = 4 << 20;

bool isIpUrl(const QString& text);
/// Of a URL or of a bare host name; null when there is none.
QString host(const QString& text);
bool isEqualIgnoringFragment(const QString& first, const QString& second);

/// The key text is cut or zero-filled to the cipher's length. nullopt when the cipher refuses.
std::optional<std::string> AES128Encrypt(std::string_view data, std::string key);
std::optional<std::string> AES128Decrypt(std::string_view data, std::string key);
std::optional<std::string> tripleDesEncrypt(std::string_view data, std::string key);
std::optional<std::string> tripleDesDecrypt(std::string_view data, std::string key);
/// The key must have exactly 8 characters.
std::optional<std::string> des(std::string_view data, std::string_view key);

/// One RSA block as lower-case hexadecimal text; empty on failure. The public key is a
/// SubjectPublicKeyInfo as PEM or as bare base64.
std::string wrapKey(std::string_view data, std::string_view publicKey,
                    platform::RsaPadding padding);

}  // namespace webnet::RXUtils
