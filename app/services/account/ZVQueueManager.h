#pragma once

#include <QHash>
#include <optional>

#include "platform/foundation/queues/Queue.h"

inline const QString fastQueueName = QStringLiteral("__fastQueue__");

/// The app's own serial queues by name, and helpers that dispatch blocks. Any thread.
class ZVQueueManager {
 public:
  static const std::shared_ptr<ZVQueueManager>& sharedManager();

  ZVQueueManager();
  /// Nullopt for a name that is not "__slowQueue__", "__fastQueue__" or "__networkQueue__".
  std::optional<platform::Queue> queueForName(const QString& name) const;

 private:
  QHash<QString, platform::Queue> customQueueCache_;
};

platform::Queue create_serial_queue_for_name(const QString& name);

/// At once when on the main thread, else later: no thread may wait for the main thread.
void run_block_in_main_queue(platform::Block block);
/// Never inline.
void run_block_in_main_queue_async(platform::Block block);
/// Both run inline when already on the queue. The first one waits otherwise.
void run_block_in_queue_sync(const platform::Queue& queue, const platform::Block& block);
void run_block_in_queue_async(const platform::Queue& queue, platform::Block block);
