#include "sdk/webnet/wire/RXUtils.h"

#include <QRegularExpression>

#include "base/Text.h"
#include "platform/ciphers/Ciphers.h"
#include "platform/foundation/text/Url.h"

namespace webnet::RXUtils {
namespace {

using platform::Cipher;

constexpr size_t kAesKeySize = 16;
constexpr size_t kTripleDesKeySize = 24;

std::string fitted(std::string key, size_t size) {
  key.resize(size);
  return key;
}

}  // namespace

bool isIpUrl(const QString& text) {
  static const QRegularExpression address(R"(\A\d{1,3}(\.\d{1,3}){3}\z)");
  return address.match(text).hasMatch();
}

QString host(const QString& text) {
  return platform::Url(text.contains("://") ? text : "//" + text).host();
}

bool isEqualIgnoringFragment(const QString& first, const QString& second) {
  return first.section('#', 0, 0) == second.section('#', 0, 0);
}

std::optional<std::string> AES128Encrypt(std::string_view data, std::string key) {
  return platform::encrypt(Cipher::aes, fitted(std::move(key), kAesKeySize), data);
}
std::optional<std::string> AES128Decrypt(std::string_view data, std::string key) {
  return platform::decrypt(Cipher::aes, fitted(std::move(key), kAesKeySize), data);
}
std::optional<std::string> tripleDesEncrypt(std::string_view data, std::string key) {
  return platform::encrypt(Cipher::tripleDes, fitted(std::move(key), kTripleDesKeySize), data);
}
std::optional<std::string> tripleDesDecrypt(std::string_view data, std::string key) {
  return platform::decrypt(Cipher::tripleDes, fitted(std::move(key), kTripleDesKeySize), data);
}
std::optional<std::string> des(std::string_view data, std::string_view key) {
  return platform::encrypt(Cipher::des, key, data);
}

std::string wrapKey(std::string_view data, std::string_view publicKey,
                    platform::RsaPadding padding) {
  const auto der = base::fromBase64(publicKey);
  const auto key =
      der ? platform::RsaKey::fromPublicDer(*der) : platform::RsaKey::fromPem(publicKey);
  return key ? base::toHex(key->encrypt(data, padding).value_or("")) : "";
}

}  // namespace webnet::RXUtils
