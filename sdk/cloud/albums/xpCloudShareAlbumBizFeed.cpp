// The feed and the messages of all albums.

#include "sdk/cloud/albums/AlbumRequests.h"
#include "sdk/cloud/net/ListChanges.h"
#include "sdk/cloud/protocol/albumfeed.pb.h"

namespace {

using cloud::ListOf;
using namespace cloud::albums;
using namespace zelvar;

constexpr auto kFeed = command<ShareDirFeedMsgReq, ShareDirFeedMsgRsp>(245241);

struct FeedPages {
  using Item = ShareDirFeed;
  using Request = ShareDirFeedListMsgReq;
  using Response = ShareDirFeedListMsgRsp;
  static constexpr auto kCommand = command<Request, Response>(245240);
  static constexpr auto kReadList = &xpCloudShareDBService::fetchFeedList;
  static constexpr auto kReadVersion = &xpCloudShareDBService::fetchFeedVersion;
  static constexpr auto kWrite = &xpCloudShareDBService::updateFeedList;
  static constexpr const char* kNetworkStep = "fetchFeedListFromNetwork";

  static cloud::Logger logCacheStep() { return logStep("fetchFeedListFromDatabase"); }
  static const auto& entries(const Response& page) { return page.feeds(); }
  static bool flag(const Response& page) { return !page.list_flag(); }
  static const std::string& idOf(const Item& feed) { return feed.feed_id(); }
};

struct MessagePages {
  using Item = ShareDirMessage;
  using Request = ShareDirMessageListMsgReq;
  using Response = ShareDirMessageListMsgRsp;
  static constexpr auto kCommand = command<Request, Response>(245250);
  static constexpr auto kReadList = &xpCloudShareDBService::fetchMessageList;
  static constexpr auto kReadVersion = &xpCloudShareDBService::fetchMessageVersion;
  static constexpr auto kWrite = &xpCloudShareDBService::updateMessageList;
  static constexpr const char* kNetworkStep = "fetchMessageListFromNetwork";

  static cloud::Logger logCacheStep() {
    return logStep("fetchMessageListFromDatabase") << "type:" << 0 << ",";
  }
  static const auto& entries(const Response& page) { return page.messages(); }
  static bool flag(const Response& page) { return page.list_flag(); }
  static const std::string& idOf(const Item& message) { return message.message_id(); }
};

/// One load of one page. It is copied from step to step.
template <class Pages, class Item = typename Pages::Item>
class PageLoad {
  using Timeline = cloud::Timeline<Item>;

 public:
  static void join(Timeline& timeline, std::atomic<uint64_t>& listWrites, xpZelvarDataLoadType type,
                   typename Timeline::Loads::Block block) {
    const auto load = timeline.loads.join(type, std::move(block));
    if (!load) return;
    const PageLoad page(timeline, listWrites, *load);
    page.upward() ? page.fromDatabase() : page.fromNetwork();
  }

 private:
  PageLoad(Timeline& timeline, std::atomic<uint64_t>& listWrites,
           typename Timeline::Loads::Load load)
      : timeline_(timeline), listWrites_(listWrites), load_(load) {}

  bool upward() const { return load_.key == xpZelvarDataLoadType::newest; }
  ListOf<Item> cached() const { return timeline_.refreshing.get(load_.login); }

  void fromDatabase() const {
    (cache().*Pages::kReadList)(load_.login, [*this](const ListOf<Item>& entries, int code) {
      if (code == 0) timeline_.refreshing.set(load_.login, entries);
      if (code == 0 && !entries->empty()) {
        Pages::logCacheStep() << "list_count:" << entries->size() << std::endl;
        load_.deliver(entries, false, false, 0);
      }
      fromNetwork();
    });
  }

  void fromNetwork() const {
    (cache().*Pages::kReadVersion)(load_.login, [*this](const std::string& version, int code) {
      // "Nothing newer" is of no use to a refresh that could not read the cached list.
      if (code == 0) return requestPage(upward() && !cached() ? "" : version);
      logStep(Pages::kNetworkStep) << "errorcode:" << code << std::endl;
      finish(nullptr, true, code);
    });
  }

  void requestPage(const std::string& version) const {
    auto request = std::make_unique<typename Pages::Request>();
    request->set_local_version(version);
    request->set_load_type(upward() ? 0 : 1);
    logStep(Pages::kNetworkStep) << "upward:" << upward() << ",finished:" << false
                                 << ",local_version:" << version << std::endl;
    logStep(Pages::kNetworkStep) << "load_type:" << request->load_type()
                                 << ",local_version:" << version << std::endl;
    const auto onResponse = [*this, version](int code, const auto& page) {
      code == 0 ? usePage(version, page) : finish(nullptr, true, code);
    };
    xpNetService::sendRecv(Pages::kCommand, std::move(request), onResponse, load_.login);
  }

  void usePage(const std::string& sent,
               const std::shared_ptr<const typename Pages::Response>& page) const {
    const cloud::ListChanges<Item> changes{.added = cloud::listIn(page, Pages::entries(*page))};
    // A first page also drops the entries that were loaded alone: its version knows nothing of
    // them.
    const bool isFirst = sent.empty() || page->list_empty() || (upward() && !changes.empty());
    const cloud::VersionStep step{isFirst ? std::nullopt : std::optional(sent),
                                  page->server_version()};
    ++listWrites_;
    (cache().*Pages::kWrite)(load_.login, changes.added, step);

    const auto entries = changes.applyTo(step.replaces() ? nullptr : cached(), false, Pages::idOf);
    logStep(Pages::kNetworkStep) << "list_count:" << entries->size() << std::endl;
    finish(entries, Pages::flag(*page), 0);
  }

  void finish(const ListOf<Item>& entries, bool flag, int code) const {
    if (upward()) timeline_.refreshing.set(load_.login, nullptr);
    load_.finish(entries, flag, true, code);
  }

  Timeline& timeline_;
  std::atomic<uint64_t>& listWrites_;
  const typename Timeline::Loads::Load load_;
};

}  // namespace

void xpCloudShareAlbumBiz::fetchShareAlbumFeedList(
    xpZelvarDataLoadType type, cloud::Timeline<ShareDirFeed>::Loads::Block block) {
  PageLoad<FeedPages>::join(feed_, listWrites_, type, std::move(block));
}

void xpCloudShareAlbumBiz::fetchShareAlbumMessageList(
    xpZelvarDataLoadType type, cloud::Timeline<ShareDirMessage>::Loads::Block block) {
  PageLoad<MessagePages>::join(messages_, listWrites_, type, std::move(block));
}

void xpCloudShareAlbumBiz::fetchShareAlbumFeed(const std::string& feedId, FeedLoads::Block block) {
  const auto load = feedLoads_.join(feedId, std::move(block));
  if (!load) return;
  cache().fetchFeed(load->login, feedId,
                    [=, this](const auto& feed, const auto& response, int code) {
                      if (code == 0 && feed) {
                        logStep("fetchFeedFromDatabase") << "feedID:" << feedId << std::endl;
                        load->deliver(feed, response, false, 0);
                      }
                      fetchFeedFromNetwork(*load);
                    });
}

void xpCloudShareAlbumBiz::fetchFeedFromNetwork(const FeedLoads::Load& load) {
  const auto log = [load] {
    logStep("fetchFeedFromNetwork") << "feedID:" << load.key << std::endl;
  };
  log();
  auto request = std::make_unique<ShareDirFeedMsgReq>();
  request->set_feed_id(load.key);
  const auto onResponse = [=, this, writes = listWrites_.load()](int code, const auto& response) {
    if (code != 0) return load.finish(nullptr, nullptr, true, code);
    cache().updateFeed(load.login, response, writes == listWrites_);
    log();
    load.finish({response, &response->feed()}, response, true, 0);
  };
  xpNetService::sendRecv(kFeed, std::move(request), onResponse, load.login);
}
