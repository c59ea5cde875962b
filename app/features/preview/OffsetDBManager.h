#pragma once

#include <QPointF>
#include <QSizeF>
#include <mutex>

#include "platform/foundation/files/KeyValueStore.h"
#include "platform/foundation/records/Record.h"

/// Where a document was left.
class ZVFileContentOffsetObject final : public platform::Record {
 public:
  QString key;
  QSizeF contentSize{0, 0};
  QPointF contentOffset;
  float scale = 1;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};

/// The scroll positions of documents, in a store of the current user's own. Any thread.
class OffsetDBManager {
 public:
  static const std::shared_ptr<OffsetDBManager>& sharedInstance();

  void storeObject(const ZVFileContentOffsetObject& object, const QString& key);
  /// Null when missing or damaged.
  std::shared_ptr<ZVFileContentOffsetObject> getObjectForKey(const QString& key);

 private:
  /// Stays open until another user asks. Null when the disk refuses.
  std::shared_ptr<platform::KeyValueStore> offsetDB();

  std::mutex mutex_;
  QString openName_;
  std::shared_ptr<platform::KeyValueStore> offsetDB_;
};
