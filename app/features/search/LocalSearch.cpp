#include "app/features/search/LocalSearch.h"

#include "app/common/items/CloudItems.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarItem.h"

namespace {

constexpr uint32_t kFirstRows = 200;  // of each kind
constexpr uint32_t kAllRows = UINT32_MAX;
constexpr double kRestSeconds = 0.6;
constexpr double kChangesSeconds = 1;

}  // namespace

LocalSearch::LocalSearch(Found found) : found_(std::move(found)) {
  observer_.observe(kListsChangedNotification, [this](const auto&) {
    if (changes_.isPlanned("search")) return;
    changes_.later("search", kChangesSeconds, [this] { searchAgain(); });
  });
}

void LocalSearch::refresh() {
  const ZelvarDirPtr root = rootZelvarDir();
  if (root) base::shared<ZelvarSDK>()->fetchDirFileListRecursively(root->dirkey(), {});
}

/// Whole: a list that is read must not become short for a moment.
void LocalSearch::searchAgain() {
  if (isRunning_) return changes_.later("search", kChangesSeconds, [this] { searchAgain(); });
  if (!text_.isEmpty()) query(kAllRows);
}

void LocalSearch::search(const QString& text) {
  text_ = text;
  calls_.cancelAll();
  isOutdated_ = isRunning_;
  if (!isRunning_ && !text_.isEmpty()) query(kFirstRows);
}

void LocalSearch::query(uint32_t limit) {
  isRunning_ = true;
  ++queryCount_;
  const auto answer = weakly(std::bind_front(&LocalSearch::didAnswer, this, limit));
  base::shared<ZelvarSDK>()->searchFromDB(
      text_, limit, limit, limit, [answer](const ZelvarItemList& found, platform::Error error) {
        const auto items = std::make_shared<ListSection>(found.begin(), found.end());
        base::postToMain([=] { answer(std::move(*items), error); });
      });
}

void LocalSearch::didAnswer(uint32_t limit, ListSection items, const platform::Error& error) {
  isRunning_ = false;
  if (isOutdated_) return search(text_);
  if (!error && items.size() >= limit) {
    calls_.later("rest", kRestSeconds, [this] { query(kAllRows); });
  }
  found_(std::move(items), error);
}
