#include "sdk/webnet/core/envelope/RXGaskEncrypt.h"

#include "base/RandomSource.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/records/Archive.h"
#include "platform/keys/Keychain.h"
#include "sdk/webnet/core/device/RXInfo.h"
#include "sdk/webnet/wire/RXUtils.h"

namespace webnet::RXGaskEncrypt {
namespace {

using platform::Keychain;

const QString kTokenKey = QStringLiteral("NrvGaskTokenLocalInfo");
/// Names the server's private key; no secret.
constexpr std::string_view kServerKeyId = "e2b71f08c9d46a3e5f0b2c7d94e81a60";
constexpr double kExpiryMarginSeconds = 60;

/// Earlier versions kept the token in the user defaults, in the clear.
void moveOldToken() {
  const auto& defaults = platform::UserDefaults::standard();
  const QVariant old = defaults->value(kTokenKey);
  if (!old.isValid()) return;
  Keychain::shared()->replace(kTokenKey, old.toByteArray());
  defaults->remove(kTokenKey);
}

std::optional<RXGaskEncryptKey> storedKey() {
  moveOldToken();
  const Keychain::Item item = Keychain::shared()->load(kTokenKey);
  if (item.state != Keychain::State::found) return std::nullopt;
  const QVariantMap info = platform::Archive::read<>(item.bytes).toMap();
  const double age = nowSeconds() - info["kGaskSavetime"].toDouble();
  if (age >= info["kGaskMaxage"].toDouble() - kExpiryMarginSeconds) {
    removeGaskTokenInfo();
    return std::nullopt;
  }
  return RXGaskEncryptKey{info["kGaskAesKey"].toString().toStdString(),
                          "/?tk=" + info["kGaskToken"].toString().toStdString()};
}

std::string generateAESKey() {
  constexpr std::string_view alphabet = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";
  std::string key(16, '\0');
  for (char& each : key) each = alphabet[base::random().below(alphabet.size())];
  return key;
}

}  // namespace

std::optional<RXGaskEncryptKey> generateEncryptKey() {
  if (auto key = storedKey()) return key;
  const std::string aesKey = generateAESKey();
  const std::string rxKey =
      RXUtils::wrapKey(aesKey, setting("envelope.key").toStdString(), platform::RsaPadding::oaep);
  if (rxKey.empty()) return std::nullopt;
  return RXGaskEncryptKey{
      aesKey, "/?len=1024&id=" + std::string(kServerKeyId) + "&encrypt=16&rxkey=" + rxKey + "&v=3"};
}

void saveGaskToken(const std::string& token, const std::string& aesKey, int64_t maxAgeSeconds) {
  const QVariantMap info{{"kGaskToken", QString::fromStdString(token)},
                         {"kGaskAesKey", QString::fromStdString(aesKey)},
                         {"kGaskMaxage", qlonglong{maxAgeSeconds}},
                         {"kGaskSavetime", nowSeconds()}};
  Keychain::shared()->replace(kTokenKey, platform::Archive::write(info));
}

void removeGaskTokenInfo() {
  Keychain::shared()->remove(kTokenKey);
}

}  // namespace webnet::RXGaskEncrypt
