#pragma once

#include <QSet>
#include <QVariantMap>

#include "app/services/backup/PlannedStep.h"
#include "app/services/local/ZVAssetInfo.h"

/// The SHA-1 of the few assets that second and size do not identify. Each is read once, in the
/// background, and stored by its contentID. Lives on the filter's queue.
class AssetDigests : public std::enable_shared_from_this<AssetDigests> {
 public:
  /// `arrived` is called on the queue when requested digests have come.
  AssetDigests(platform::Queue queue, platform::Block arrived);

  /// Null when nobody has read the content. Reads nothing.
  QByteArray known(const ZVAssetInfo& asset) const;
  /// nullopt while the content is being read; null when it cannot be.
  std::optional<QByteArray> request(const ZVAssetInfoPtr& asset);

 private:
  void didRead(const QString& id, bool isRead);
  void planSave();

  const platform::Queue queue_;
  const platform::Queue readingQueue_{"com.zelvar.photoFilter.digests"};
  const platform::Block arrived_;
  QVariantMap stored_;
  QSet<QString> requested_;
  QSet<QString> unreadable_;
  backup::PlannedStep save_{queue_};
  backup::PlannedStep announce_{queue_};
};
