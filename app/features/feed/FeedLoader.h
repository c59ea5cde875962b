#pragma once

#include "app/features/feed/ZVFeedModel.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/Object.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

/// Main thread.
class FeedLoaderDelegate {
 public:
  virtual ~FeedLoaderDelegate() = default;
  virtual void feedDidChange() = 0;
  /// Once for each request, with new sections, too.
  virtual void feedDidEndLoading(bool hasMore, const platform::Error& error) = 0;
};

/// The content of the Recent tab: loads the feed and the shared folders, hides entries and items,
/// and builds the sections on a queue of its own. Main thread.
class FeedLoader final : public ui::Object {
 public:
  explicit FeedLoader(ui::Weak<FeedLoaderDelegate> delegate) : delegate_(delegate) {}

  /// The first page anew, or the next one. While a request runs, only the shared folders are asked
  /// for.
  void fetchFeedData(bool refresh);
  void setupDataWithFeeds(ZelvarFeedList feeds);
  /// The newest first.
  const std::vector<ZVFeedModel::Ptr>& sections() const { return sections_; }
  /// The service has answered, or has failed to.
  bool didReceviedNetworkRespondse() const { return didReceviedNetworkRespondse_; }

  /// Hides an item of the entry, or the whole entry for an empty item. A failure shows a toast.
  void hide(const QString& feedID, const ListItem& item);
  /// These were deleted; the SDK's copy of the feed holds them until the next refresh.
  void removeItems(const ListSection& items);

 private:
  void fetchFeeds(bool refresh);
  void didFetchShareDirs(const ZelvarDirList& dirs, const platform::Error& error);
  void didFetchFeeds(bool refresh, const ZelvarFeedList& feeds, bool hasMore, bool finished,
                     ZelvarDataFrom source);
  void didFail(const platform::Error& error);
  void endLoading(bool hasMore, const platform::Error& error);
  /// `then` runs in place of feedDidChange().
  void buildSections(std::function<void()> then = {});

  const ui::Weak<FeedLoaderDelegate> delegate_;
  const platform::Queue queue_{"FeedLoader"};
  std::vector<ZVFeedModel::Ptr> sections_;
  ZelvarFeedList feeds_;
  ZVFeedModel::Ptr shareAccess_;
  ItemSet removed_;
  bool isLoadingFeedList_ = false;
  bool isAnswerOutdated_ = false;  // something was taken out since the request
  bool hasMore_ = false;  // also after a failure, which would else pass for the end of the list
  bool didReceviedNetworkRespondse_ = false;
};
