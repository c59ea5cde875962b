#include "sdk/link/facade/phone/QelKeychainUserPass.h"

#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/Archive.h"
#include "platform/keys/Keychain.h"
#include "sdk/link/facade/phone/NewQelCryptUtil.h"
#include "sdk/link/wire/QelLog.h"

namespace files = platform::files;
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

QString QelKeychainUserPass::filePath(const QString& key) {
  const QString folder = platform::documentsFolder() + "/data/";
  if (!files::createFolder(folder)) {
    qelError()("[LoginCacheMgr] create Directory Failed. dir:%s, errno %d", qUtf8Printable(folder),
               errno);
  }
  return folder + files::safeName(key + ".data");
}

bool QelKeychainUserPass::saveByFile(const QString& key, const QVariant& data, bool encrypt) {
  const QByteArray archive = Archive::write(data);
  if (archive.isNull()) return false;
  const auto bytes = encrypt ? qel_TeaEncryptWithCommonCryptKey(archive) : archive;
  if (!bytes) return false;
  const QString path = filePath(key);
  if (files::replace(path, *bytes, base::Durable::machine)) return true;
  qelError()("writeToFile error. path:%s, data.size:%lld, dataEncoded.size:%lld",
             qUtf8Printable(path), archive.size(), bytes->size());
  return false;
}

QVariant QelKeychainUserPass::loadByFile(const QString& key, bool encrypt) {
  const QString path = filePath(key);
  const auto bytes = files::read(path);
  const auto archive = bytes && encrypt ? qel_TeaDecryptWithCommonCryptKey(*bytes) : bytes;
  if (!archive) return {};
  const QVariant value = Archive::read<>(*archive);
  if (!value.isValid()) {
    qelError()("loadByFile error. path:%s, data.size:%lld, dataEncoded.size:%lld",
               qUtf8Printable(path), archive->size(), bytes->size());
  }
  return value;
}

void QelKeychainUserPass::deleteByFile(const QString& key) {
  const QString path = filePath(key);
  if (files::remove(path)) return;
  qelError()("deleteByFile error. path:%s, error:%d", qUtf8Printable(path), errno);
}
