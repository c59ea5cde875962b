#pragma once

#include <QPointF>
#include <QSizeF>

#include "platform/foundation/KeyValueStore.h"
#include "platform/foundation/Record.h"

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

/// The scroll positions of documents, in the store of the user who was signed in at the first use.
/// Any thread.
class OffsetDBManager {
 public:
  static const std::shared_ptr<OffsetDBManager>& sharedInstance();
  OffsetDBManager();

  void storeObject(const ZVFileContentOffsetObject& object, const QString& key);
  /// Null when missing or damaged.
  std::shared_ptr<ZVFileContentOffsetObject> getObjectForKey(const QString& key) const;

 private:
  const std::shared_ptr<platform::KeyValueStore> offsetDB_;
};
