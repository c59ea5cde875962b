#include "app/features/feed/FeedLoader.h"

#include "app/common/text/ZelvarErrorMessage.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/share/ZVShareDocGroupsManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarFile.h"

using platform::Error;

namespace {

using Sections = std::vector<ZVFeedModel::Ptr>;

Sections sectionsOf(const ZelvarFeedList& feeds, const ItemSet& removed,
                    const ZVFeedModel::Ptr& shareAccess) {
  Sections sections;
  for (const ZelvarFeedPtr& feed : feeds) {
    if (auto model = ZVFeedModel::initWithFeed(feed, removed)) sections.push_back(std::move(model));
  }
  if (shareAccess) {
    const auto isOlder = [&](const auto& model) { return shareAccess->isNewThanFeed(*model); };
    sections.insert(std::ranges::find_if(sections, isOlder), shareAccess);
  }
  return sections;
}

}  // namespace

// --- Loading ---

void FeedLoader::fetchFeedData(bool refresh) {
  ZVShareDocGroupsManager::sharedInstance()->fetchShareAlbumList(
      weakly([this](const ZelvarDirList& dirs, bool, const Error& error) {
        didFetchShareDirs(dirs, error);
      }));
  if (!std::exchange(isLoadingFeedList_, true)) fetchFeeds(refresh);
}

void FeedLoader::fetchFeeds(bool refresh) {
  isAnswerOutdated_ = false;
  const auto answered = [this, refresh](const ZelvarFeedList& feeds, bool hasMore, bool finished,
                                        ZelvarDataFrom source, const Error& error) {
    if (error) return didFail(error);
    if (refresh && finished && isAnswerOutdated_) return fetchFeeds(refresh);
    didFetchFeeds(refresh, feeds, hasMore, finished, source);
  };
  base::shared<ZelvarSDK>()->fetchFeedList(refresh, platform::onMain(weakly(answered)));
}

void FeedLoader::didFetchShareDirs(const ZelvarDirList& dirs, const Error& error) {
  if (error) return actions::logFailure("拉共享feed信息失败！ ", error, kModuleRecentFeed);
  const ZVFeedModel::Ptr before = std::exchange(shareAccess_, ZVFeedModel::initWithShareDirs(dirs));
  if (before || shareAccess_) buildSections();
}

void FeedLoader::didFetchFeeds(bool refresh, const ZelvarFeedList& feeds, bool hasMore,
                               bool finished, ZelvarDataFrom source) {
  // What the phone remembers is no newer than what is shown. A finished answer always counts: a
  // next page may come from the cache alone.
  if (!finished && refresh && didReceviedNetworkRespondse_) return;
  if (source == ZelvarDataFrom::network) {
    didReceviedNetworkRespondse_ = true;
    if (refresh) removed_.clear();
  }
  feeds_ = feeds;
  hasMore_ = hasMore;
  if (!finished) return buildSections();
  buildSections([=, this] { endLoading(hasMore, {}); });
}

void FeedLoader::didFail(const Error& error) {
  didReceviedNetworkRespondse_ = true;
  actions::logFailure("拉最近列表失败！ ", error, kModuleRecentFeed);
  buildSections([=, this] { endLoading(hasMore_, error); });
}

void FeedLoader::endLoading(bool hasMore, const Error& error) {
  isLoadingFeedList_ = false;
  if (const auto delegate = delegate_.lock()) delegate->feedDidEndLoading(hasMore, error);
}

void FeedLoader::setupDataWithFeeds(ZelvarFeedList feeds) {
  feeds_ = std::move(feeds);
  buildSections();
}

void FeedLoader::buildSections(std::function<void()> then) {
  const auto show = platform::onMain(weakly([this, then](const Sections& sections) {
    sections_ = sections;
    if (then) return then();
    if (const auto delegate = delegate_.lock()) delegate->feedDidChange();
  }));
  queue_.async([show, feeds = feeds_, removed = removed_, shareAccess = shareAccess_] {
    show(sectionsOf(feeds, removed, shareAccess));
  });
}

// --- Taking out ---

void FeedLoader::hide(const QString& feedID, const ListItem& item) {
  const auto hidden = platform::onMain(weakly([this](ZelvarFeedList feeds, const Error& error) {
    if (error) {
      ZVMessageTip::error(cloudErrorDesc(error, "操作失败!"));
      return fetchFeedData(true);  // perhaps only the answer is lost
    }
    isAnswerOutdated_ = true;
    setupDataWithFeeds(std::move(feeds));
  }));
  if (!item) return base::shared<ZelvarSDK>()->deleteFeedList({feedID}, hidden);

  const ZelvarItemList items{item.as<ZelvarItem>()};
  base::shared<ZelvarSDK>()->deleteItemInFeed(
      feedID, actions::itemsOf<ZelvarFile>(items), actions::itemsOf<ZelvarDir>(items),
      [hidden](ZelvarFeedList feeds, const ZelvarItemList&, Error error) { hidden(feeds, error); });
}

void FeedLoader::removeItems(const ListSection& items) {
  isAnswerOutdated_ = true;
  removed_.addAll(items);
  buildSections();
}
