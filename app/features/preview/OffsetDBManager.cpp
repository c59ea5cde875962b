#include "app/features/preview/OffsetDBManager.h"

#include "app/common/LogModules.h"
#include "app/common/files/ZVFileManager.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/records/Archive.h"
#include "platform/foundation/records/GeometryFields.h"

using platform::field;

const platform::RecordTable& ZVFileContentOffsetObject::fields() {
  using Self = ZVFileContentOffsetObject;
  static const auto table = platform::RecordTable::of<Self>(
      "ZVFileContentOffsetObject", nullptr,
      {field<&Self::contentSize>("contentSize"), field<&Self::key>("key"),
       field<&Self::contentOffset>("contentOffset"), field<&Self::scale>("scale")});
  return table;
}

const std::shared_ptr<OffsetDBManager>& OffsetDBManager::sharedInstance() {
  return base::shared<OffsetDBManager>();
}

std::shared_ptr<platform::KeyValueStore> OffsetDBManager::offsetDB() {
  const QString name = ZVFileManager::previewFileDBName();
  const std::lock_guard lock(mutex_);
  if (!offsetDB_ || openName_ != name) {
    offsetDB_ = platform::KeyValueStore::open(name);
    openName_ = name;
  }
  return offsetDB_;
}

void OffsetDBManager::storeObject(const ZVFileContentOffsetObject& object, const QString& key) {
  if (key.isNull()) return;
  const auto store = offsetDB();
  if (store && store->put(key.toUtf8(), platform::Archive::write(object))) return;
  platform::logWarning(kModuleView, "cannot store a scroll position");
}

std::shared_ptr<ZVFileContentOffsetObject> OffsetDBManager::getObjectForKey(const QString& key) {
  const auto store = offsetDB();
  const auto bytes = store && !key.isNull() ? store->get(key.toUtf8()) : std::nullopt;
  return bytes ? platform::Archive::readRecord<ZVFileContentOffsetObject>(*bytes) : nullptr;
}
