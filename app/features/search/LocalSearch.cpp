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

}  // namespace

void LocalSearch::refresh() {
  const ZelvarDirPtr root = rootZelvarDir();
  if (!root) return;
  const auto searchAgain = platform::onMain(weakly([this] { search(text_); }));
  base::shared<ZelvarSDK>()->fetchDirFileListRecursively(
      root->dirkey(), [searchAgain](const QByteArray&, const ZelvarDirList&, const ZelvarFileList&,
                                    bool finished, ZelvarDataFrom, const platform::Error&) {
        if (finished) searchAgain();
      });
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
