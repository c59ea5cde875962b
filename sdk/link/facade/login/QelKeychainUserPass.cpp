#include "sdk/link/facade/login/QelKeychainUserPass.h"

#include "platform/foundation/Archive.h"
#include "platform/keys/Keychain.h"
#include "sdk/link/wire/QelLog.h"

using platform::Archive;
using platform::Keychain;

bool QelKeychainUserPass::save(const QString& key, const QVariant& data) {
  const QByteArray archive = Archive::write(data);
  if (!archive.isNull() && Keychain::shared()->replace(key, archive)) return true;
  qelError()("saving the keychain item %s failed", qUtf8Printable(key));
  return false;
}

std::optional<QVariant> QelKeychainUserPass::tryLoad(const QString& key) {
  const Keychain::Item item = Keychain::shared()->load(key);
  if (item.state == Keychain::State::unreadable) return std::nullopt;
  if (item.state == Keychain::State::missing) return QVariant();
  const QVariant value = Archive::read<>(item.bytes);
  if (!value.isValid()) qelError()("Unarchive of %s failed: damaged", qUtf8Printable(key));
  return value;
}

QVariant QelKeychainUserPass::load(const QString& key) {
  return tryLoad(key).value_or(QVariant());
}

bool QelKeychainUserPass::remove(const QString& key) {
  return Keychain::shared()->remove(key);
}
