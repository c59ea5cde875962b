#include "sdk/login/store/tickets/SafeSingleItemWrapper.h"

#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "sdk/login/store/LoginFiles.h"
#include "sdk/login/store/log/AuthexLog.h"

namespace files = platform::files;

namespace {

/// Moves the file from where earlier versions kept it; if that fails it stays in use there.
QString storePath(const QString& name) {
  const QString path = dataSafeFilePathWithName(name);
  if (files::exists(path)) return path;
  authexInfo("AuthexConf data not exists.");
  const QString oldPath = platform::documentsFolder() + '/' + name;
  if (!files::isFile(oldPath)) return path;

  authexInfo("Document data exists, try copy data from Document dir.");
  const auto content = files::read(oldPath);
  if (!content || !files::replace(path, *content, base::Durable::machine)) {
    authexError("copy file failed, dst:%@", path);
    authexInfo("Dst FilePath %@", oldPath);
    return oldPath;
  }
  const bool removed = files::remove(oldPath);
  authexInfo("remove KSID file: %d", removed);
  if (!removed) authexError("remove KSID failed, file:%@", oldPath);
  return path;
}

}  // namespace

SafeSingleItemWrapper::SafeSingleItemWrapper(const QString& identifier, const QString& accessGroup)
    : filePath_(storePath(identifier)),
      values_(readDictionaryFile(filePath_).value_or(QVariantMap())),
      item_(identifier, accessGroup) {
  if (!files::exists(filePath_)) authexInfo("ksid file not found");
}

bool SafeSingleItemWrapper::setFileStoreObject(const QByteArray& value, const QString& key) {
  if (value.isNull()) return false;
  if (isSaved_ && value == fileStoreForKey(key)) return true;
  authexInfo("Set ksid and pwd sigkey into <<<<  file  >>>> ");
  authexTrace("set File object for key %@", key);
  values_.insert(key, value);
  isSaved_ = writeDictionaryFile(filePath_, values_, base::Durable::machine);
  if (!isSaved_) authexError("write File failed");
  return isSaved_;
}

void SafeSingleItemWrapper::resetSafeKeychainItem(const QString& keptKey) {
  values_.removeIf([&](const auto& entry) { return entry.key() != keptKey; });
  isSaved_ = writeDictionaryFile(filePath_, values_, base::Durable::machine);
  item_.resetKeychainItem();
}
