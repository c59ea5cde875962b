#pragma once

#include <QList>
#include <atomic>
#include <optional>

#include "base/ExpendableDatabase.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/chatapp/analytics/Records.h"

/// Keeps the events that wait to be sent, the user and the online configurations in SQLite, and
/// uploads the events in batches. Any thread: the database is touched on the store's queue alone,
/// for which the calls with a result wait. A corrupt database is begun anew.
class YELKGXOStore {
 public:
  /// For sendCachedEvents().
  static constexpr int kAll = -1;

  static const std::shared_ptr<YELKGXOStore>& getInstance();
  YELKGXOStore();

  /// Events that were being sent when the last process ended wait again.
  void launch();
  /// When all that was asked before is written. The next call opens the database again.
  void close();

  /// A full store first drops the events of its oldest second. The completion runs on the store's
  /// queue, also when nothing could be written.
  void storeEvent(YELKGXOStoreEvent event, base::Block completion = {});
  /// 0 sends one batch; a positive count sends that many, and again while as many are left. A
  /// failure ends it.
  void sendCachedEvents(int count);
  /// Those that wait, without those that are being sent.
  uint32_t storedEventCount() const { return numStoredEvents_; }

  /// `first` becomes the user of an empty database. None when the database fails.
  std::optional<YELKGXOUser> loadUser(const YELKGXOUser& first);
  void storeUser(YELKGXOUser user);
  /// Empty while there is no user.
  QString getYELKGXOStoredUid();

  QList<YELKGXODataConfig> loadConfig();
  void storeConfig(YELKGXODataConfig config);

 private:
  using Batch = QList<YELKGXOStoreEvent>;
  using Work = base::ExpendableDatabase::Work;

  // All of these on the queue.
  /// In one transaction; false when that fails.
  bool run(const Work& work);
  /// The same for work on the events, which are counted again.
  bool changeEvents(const Work& work);
  void sendBatch(int count);
  void finishBatch(const Batch& batch, bool isAccepted);
  void followUp(int count, int sent);

  const platform::Queue queue_{"StatStore"};
  base::ExpendableDatabase database_;
  std::atomic<uint32_t> numStoredEvents_ = 0;
};
