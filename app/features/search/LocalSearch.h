#pragma once

#include "app/common/items/ListItem.h"
#include "platform/foundation/Error.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/ui/Object.h"

/// Finds folders, files and notes by name in the cache, as fast as the user types. Main thread.
///
/// One query runs at a time, and texts that were replaced while it ran are never searched for. The
/// first query of a text is limited to a few screens of rows, because one letter may match 100,000
/// files; the rest is fetched once the text has stayed for a moment. Whatever changes in the cache
/// meanwhile is searched, too.
class LocalSearch final : public ui::Object {
 public:
  /// Gets all that is known of the current text, once or twice.
  using Found = std::function<void(ListSection items, const platform::Error& error)>;

  explicit LocalSearch(Found found);

  /// Brings the cache up to date. Since the sign-in another device may have made files, and what a
  /// deleted folder held is still cached.
  void refresh();
  /// An empty text only ends the search before it.
  void search(const QString& text);
  /// How many queries it has sent to the cache.
  int queryCount() const { return queryCount_; }

 private:
  void searchAgain();
  void query(uint32_t limit);
  void didAnswer(uint32_t limit, ListSection items, const platform::Error& error);

  const Found found_;
  QString text_;
  bool isRunning_ = false;
  bool isOutdated_ = false;  // the running query
  int queryCount_ = 0;
  platform::DelayedCalls calls_;
  platform::DelayedCalls changes_;
  platform::Observer observer_{this};
};
