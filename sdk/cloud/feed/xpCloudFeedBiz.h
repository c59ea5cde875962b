#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "sdk/cloud/cache/xpCloudFileDBService.h"
#include "sdk/cloud/net/Requests.h"

/// The user's recent activity, a page at a time: from the cache first, then from the service. Holds
/// no state; any thread. Loads call back on the cache's worker or on the response thread.
class xpCloudFeedBiz {
 public:
  /// Content is null when there is nothing to add. `unchanged` is false only for a page fresh from
  /// the service: a caller that refreshes then drops what it holds. `more` tells that a load-more
  /// can bring further entries, `finished` marks the last call.
  template <class Content>
  using PageBlock = std::function<void(Content content, bool unchanged, bool more, bool finished,
                                       xpZelvarDataFrom source, int code)>;
  using FeedDetail = std::shared_ptr<const zelvar::RecentFeedDetail>;

  /// The interval is the number of seconds until the next check. A failure reads as nothing new.
  void checkFeedList(std::function<void(bool nothingNew, uint32_t interval, int code)> block);
  /// The first page with `refresh`, else the page behind the entries that the caller holds.
  void fetchFeedList(bool refresh, uint32_t held, PageBlock<cloud::FeedList> block);
  /// The same for the directories, files and notes of one entry.
  void fetchFeedDetail(const std::string& feedId, bool refresh, uint32_t held,
                       PageBlock<FeedDetail> block);

  void deleteFeedList(const std::vector<std::string>& feedIds, cloud::ResultBlock block);
  /// The ids name files or notes.
  void deleteItemInFeed(const std::string& feedId, const std::vector<std::string>& ids,
                        const std::vector<cloud::Dirkey>& dirkeys, cloud::ResultBlock block);
  /// Operations: 1 preview, 2 video played, 3 picture downloaded, 4 file downloaded.
  void notifyUserOperate(int32_t operation, const cloud::FileList& files, cloud::ResultBlock block);

  void reset() {}
};
