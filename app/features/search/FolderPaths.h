#pragma once

#include <QHash>

#include "platform/foundation/queues/Queue.h"
#include "platform/ui/Object.h"
#include "sdk/cloud/model/ModelTypes.h"

/// The paths of the folders that files lie in, such as "Zelvar/A/B". A look-up waits for the cache,
/// which may be busy with a search, so it runs on a queue and is remembered. Main thread.
class FolderPaths final : public ui::Object {
 public:
  using Found = std::function<void(const QString& path)>;

  /// Calls back at once when the path is known.
  void lookUp(const ZelvarFilePtr& file, Found found);

 private:
  const platform::Queue queue_{"FolderPaths"};
  QHash<QByteArray, QString> paths_;
  QHash<QByteArray, std::vector<Found>> waiting_;
};
