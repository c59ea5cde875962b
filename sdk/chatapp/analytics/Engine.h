#pragma once

#include <QHash>

#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/chatapp/analytics/Sessions.h"

namespace yelk {

/// The state behind YELKGXO: sessions, open page views and timed events. It belongs to the queue
/// "MarvaneAnalysis", so there are no locks; post() is the way onto that from any thread.
class Engine {
 public:
  using Work = std::function<void(Engine&)>;

  /// The work is dropped when statEnable is off at its turn.
  static void post(Work work);
  /// The same, and also while the kill switch is closed.
  static void postIfEnabled(Work work);
  Engine();

  /// Opens the store and applies the stored online configuration, the first time.
  void start();
  bool isStarted() const { return router_.isStarted(); }
  Sessions& sessions() { return sessions_; }

  /// Null for none.
  void setCurrentPage(const QString& page) { currentPage_ = page; }
  void beginPageView(const QString& page, const YELKGXOOptions& options);
  void endPageView(const QString& page, const YELKGXOOptions& options);

  void beginTimedEvent(const QString& key, const QString& id, const YELKGXOOptions& options);
  void endTimedEvent(const QString& key, YELKGXOCustomEvent event, const YELKGXOOptions& options);

 private:
  /// When each open page view or event began, in seconds.
  using BeginTimes = QHash<QString, int64_t>;

  void onLifeCycle(const QString& notification, Work work);

  const platform::Queue queue_{"MarvaneAnalysis"};
  ReportRouter router_;
  Sessions sessions_{router_};
  QString currentPage_;
  QString lastPage_;
  BeginTimes timedPages_;
  BeginTimes timedEvents_;
  platform::Observer observer_;
};

}  // namespace yelk
