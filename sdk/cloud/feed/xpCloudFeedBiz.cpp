#include "sdk/cloud/feed/xpCloudFeedBiz.h"

#include "base/Process.h"
#include "sdk/cloud/cache/ListSync.h"
#include "sdk/cloud/net/ListChanges.h"
#include "sdk/cloud/protocol/feed.pb.h"

namespace {

using cloud::Command;
using cloud::Login;
using namespace zelvar;
using FeedDetail = xpCloudFeedBiz::FeedDetail;

constexpr const char* kFeedService = "recent_feed";
constexpr Command<PageGetRecentFeedListMsgReq, PageGetRecentFeedListMsgRsp> kFeedList{kFeedService,
                                                                                      27001};
constexpr Command<PageGetRecentFeedDetailMsgReq, PageGetRecentFeedDetailMsgRsp> kFeedDetail{
    kFeedService, 27002};
constexpr Command<CheckFeedListHasUpdateMsgReq, CheckFeedListHasUpdateMsgRsp> kCheckFeed{
    kFeedService, 27010};
constexpr Command<UserOperateNotifyMsgReq, UserOperateNotifyMsgRsp> kNotifyFeed{kFeedService,
                                                                                27050};
constexpr Command<BatchDelRecentFeedItemMsgReq, BatchDelRecentFeedItemMsgRsp> kDeleteFeeds{
    kFeedService, 27070};
constexpr Command<DelDirFileInFeedItemMsgReq, DelDirFileInFeedItemMsgRsp> kDeleteFeedItems{
    kFeedService, 27072};

/// The version of the list is stored under this key, that of an entry under its id.
constexpr const char* kListKey = "0";

/// The service's part of one call, for the list or for the items of an entry.
template <class Content>
struct PageLoad {
  Login login;
  std::string key;
  bool refresh = false;
  xpCloudFeedBiz::PageBlock<Content> block;
  /// Entries that the caller has, those from this call included.
  uint32_t held = 0;
  /// The caller has not seen what the stored version stands for, so the version must not be sent.
  bool cacheUnread = false;
  /// Cached content that the caller has not been given yet.
  Content withheld = nullptr;

  void end(bool more, xpZelvarDataFrom source, int code) const {
    block(code == 0 ? withheld : nullptr, true, more, true, source, code);
  }
};

cloud::FeedList store(const PageLoad<cloud::FeedList>& load, const cloud::VersionStep& step,
                      const std::shared_ptr<const PageGetRecentFeedListMsgRsp>& page) {
  cloud::fileCache().updateFeedList(load.login, page, step);
  return cloud::listIn(page, page->feeds());
}

FeedDetail store(const PageLoad<FeedDetail>& load, const cloud::VersionStep& step,
                 const std::shared_ptr<const PageGetRecentFeedDetailMsgRsp>& page) {
  cloud::fileCache().updateFeedDetail(load.login, load.key, page, step);
  if (!load.withheld || step.replaces()) return {page, &page->detail()};
  auto both = std::make_shared<RecentFeedDetail>(*load.withheld);
  both->MergeFrom(page->detail());
  return both;
}

/// The service has sent all there is, but the cache may hold more of it than the caller does.
void endUnchanged(const PageLoad<cloud::FeedList>& load, bool ended) {
  if (!ended) return load.end(true, xpZelvarDataFrom::network, 0);
  cloud::fileCache().fetchFeedList(load.login, load.held,
                                   [load](const cloud::FeedList& rest, bool, int) {
                                     load.end(!rest->empty(), xpZelvarDataFrom::network, 0);
                                   });
}

void endUnchanged(const PageLoad<FeedDetail>& load, bool ended) {
  load.end(!ended, xpZelvarDataFrom::network, 0);
}

bool hasEntries(const PageGetRecentFeedListMsgRsp& page) {
  return !page.feeds().empty();
}
bool hasEntries(const PageGetRecentFeedDetailMsgRsp& page) {
  const RecentFeedDetail& detail = page.detail();
  return !detail.dirs().empty() || !detail.files().empty() || !detail.notes().empty();
}

template <class Content, class Request, class Response>
class PageSync final : public cloud::ListSync<Response> {
 public:
  /// The address is the request without its version.
  PageSync(const Command<Request, Response>& command, Request address, PageLoad<Content> load)
      : command_(command), address_(std::move(address)), load_(std::move(load)) {}

 private:
  using Sync = cloud::ListSync<Response>;

  void begin(bool anew) override {
    cloud::fileCache().fetchFeedVersion(
        load_.login, load_.key,
        [=, this, self = this->shared_from_this()](std::string version, bool ended, int code) {
          if (code != 0) return load_.end(false, xpZelvarDataFrom::database, code);
          if (anew || load_.cacheUnread) {
            version.clear();
          } else if (ended && !load_.refresh) {
            return load_.end(false, xpZelvarDataFrom::database, 0);
          }
          ended_ = ended;
          this->follow({.version = std::move(version), .upward = load_.refresh},
                       Sync::Goal::onePage);
        });
  }

  void request(const cloud::ListPlace& place) override {
    auto request = std::make_unique<Request>(address_);
    request->set_local_version(place.version);
    request->set_load_type(place.upward ? 0 : 1);
    xpNetService::sendList(command_, std::move(request), this->receiver(), load_.login);
  }

  cloud::PageEnd endOf(const Response& page) const override {
    return {.version = page.server_version(),
            .finished = page.unchanged() || page.finish_flag(),
            .hasEntries = hasEntries(page)};
  }

  bool use(const std::shared_ptr<const Response>& page, const typename Sync::Step& step) override {
    if (page->unchanged()) {
      endUnchanged(load_, ended_);
      return true;
    }
    const auto stored = cloud::VersionStep::behind(step.from.upward ? "" : step.from.version,
                                                   page->server_version());
    load_.block(store(load_, stored, page), false, !page->finish_flag(), true,
                xpZelvarDataFrom::network, 0);
    return true;
  }

  void fail(int code) override { load_.end(false, xpZelvarDataFrom::network, code); }

  const Command<Request, Response> command_;
  const Request address_;
  const PageLoad<Content> load_;
  bool ended_ = false;  // the cache held all there was
};

void fetchFromNetwork(const PageLoad<cloud::FeedList>& load) {
  std::make_shared<
      PageSync<cloud::FeedList, PageGetRecentFeedListMsgReq, PageGetRecentFeedListMsgRsp>>(
      kFeedList, PageGetRecentFeedListMsgReq(), load)
      ->start();
}

void fetchFromNetwork(const PageLoad<FeedDetail>& load) {
  PageGetRecentFeedDetailMsgReq address;
  address.set_feed_id(load.key);
  std::make_shared<
      PageSync<FeedDetail, PageGetRecentFeedDetailMsgReq, PageGetRecentFeedDetailMsgRsp>>(
      kFeedDetail, address, load)
      ->start();
}

}  // namespace

void xpCloudFeedBiz::checkFeedList(std::function<void(bool, uint32_t, int)> block) {
  const Login login = cloud::currentLogin();
  cloud::fileCache().fetchFeedVersion(login, kListKey, [=](const std::string& version, bool, int) {
    auto request = std::make_unique<CheckFeedListHasUpdateMsgReq>();
    request->set_local_version(version);
    const auto onResponse = [block](int code, const auto& response) {
      if (code != 0) return block(true, 0, code);
      block(response->nothing_new(), response->check_interval(), 0);
    };
    xpNetService::sendRecv(kCheckFeed, std::move(request), onResponse, login);
  });
}

void xpCloudFeedBiz::fetchFeedList(bool refresh, uint32_t held, PageBlock<cloud::FeedList> block) {
  PageLoad<cloud::FeedList> load{cloud::currentLogin(), kListKey, refresh, std::move(block), held};
  if (refresh && held != 0) return fetchFromNetwork(load);

  cloud::fileCache().fetchFeedList(
      load.login, held, [=](const cloud::FeedList& entries, bool more, int code) mutable {
        const bool askService = refresh || code != 0 || !more;
        if (!entries->empty()) {
          load.block(entries, true, more, !askService, xpZelvarDataFrom::database, code);
        }
        load.held += static_cast<uint32_t>(entries->size());
        load.cacheUnread = code != 0 && held == 0;
        if (askService) fetchFromNetwork(load);
      });
}

void xpCloudFeedBiz::fetchFeedDetail(const std::string& feedId, bool refresh, uint32_t held,
                                     PageBlock<FeedDetail> block) {
  PageLoad<FeedDetail> load{cloud::currentLogin(), feedId, refresh, std::move(block)};
  if (held != 0) return fetchFromNetwork(load);

  cloud::fileCache().fetchFeedDetail(
      load.login, feedId, [load](const FeedDetail& detail, int code) mutable {
        if (!detail->dirs().empty() || !detail->files().empty()) {
          load.block(detail, true, false, false, xpZelvarDataFrom::database, code);
        } else if (!detail->notes().empty()) {
          load.withheld = detail;  // notes alone come with the last call
        }
        load.cacheUnread = code != 0;
        fetchFromNetwork(load);
      });
}

void xpCloudFeedBiz::deleteFeedList(const std::vector<std::string>& feedIds,
                                    cloud::ResultBlock block) {
  auto request = std::make_unique<BatchDelRecentFeedItemMsgReq>();
  for (const std::string& id : feedIds) request->add_feed_ids(id);
  cloud::sendAndApply(
      kDeleteFeeds, std::move(request), std::move(block),
      [=](const Login& login, const auto&) { cloud::fileCache().deleteFeedList(login, feedIds); });
}

void xpCloudFeedBiz::deleteItemInFeed(const std::string& feedId,
                                      const std::vector<std::string>& ids,
                                      const std::vector<cloud::Dirkey>& dirkeys,
                                      cloud::ResultBlock block) {
  auto request = std::make_unique<DelDirFileInFeedItemMsgReq>();
  request->set_feed_id(feedId);
  for (const std::string& id : ids) request->add_file_ids(id);
  for (const cloud::Dirkey& dirkey : dirkeys) request->add_dirkeys(dirkey.bytes);
  cloud::sendAndApply(kDeleteFeedItems, std::move(request), std::move(block),
                      [=](const Login& login, const auto&) {
                        cloud::fileCache().deleteFeedDetail(login, feedId, ids, dirkeys);
                      });
}

void xpCloudFeedBiz::notifyUserOperate(int32_t operation, const cloud::FileList& files,
                                       cloud::ResultBlock block) {
  auto request = std::make_unique<UserOperateNotifyMsgReq>();
  request->set_operate_code(operation);
  for (const cloud::FilePtr& file : *files) {
    NotifyFileItem& item = *request->add_files();
    item.set_relay_data(file->relay_data());
    item.set_parent_dirkey(file->parent_dirkey());
    item.set_file_id(file->file_id());
    item.set_file_name(file->file_name());
  }
  cloud::sendForCode(kNotifyFeed, std::move(request), std::move(block));
}
