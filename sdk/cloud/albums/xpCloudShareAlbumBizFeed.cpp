// The feed and the messages of all albums. The app does not use them yet.

#include "sdk/cloud/albums/AlbumRequests.h"
#include "sdk/cloud/cache/ListSync.h"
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

/// One load of one page.
template <class Pages, class Item = typename Pages::Item, class Response = typename Pages::Response>
class PageSync final : public cloud::ListSync<Response> {
  using Sync = cloud::ListSync<Response>;
  using Timeline = cloud::Timeline<Item>;

 public:
  PageSync(Timeline& timeline, typename Timeline::Loads::Load load)
      : timeline_(timeline), load_(load) {}

  static void join(Timeline& timeline, xpZelvarDataLoadType type,
                   typename Timeline::Loads::Block block) {
    const auto load = timeline.loads.join(type, std::move(block));
    if (!load) return;
    const auto page = std::make_shared<PageSync>(timeline, *load);
    page->upward() ? page->loadFromCache() : page->start();
  }

 private:
  bool upward() const { return load_.key == xpZelvarDataLoadType::newest; }
  ListOf<Item> cached() const { return timeline_.refreshing.get(load_.login); }

  void loadFromCache() {
    (cache().*Pages::kReadList)(load_.login, [this, self = this->shared_from_this()](
                                                 const ListOf<Item>& entries, int code) {
      if (code == 0) timeline_.refreshing.set(load_.login, entries);
      if (code == 0 && !entries->empty()) {
        Pages::logCacheStep() << "list_count:" << entries->size() << std::endl;
        load_.deliver(entries, false, false, 0);
      }
      this->start();
    });
  }

  void begin(bool anew) override {
    (cache().*Pages::kReadVersion)(load_.login, [=, this, self = this->shared_from_this()](
                                                    const std::string& version, int code) {
      if (code != 0) {
        logStep(Pages::kNetworkStep) << "errorcode:" << code << std::endl;
        return fail(code);
      }
      // "Nothing newer" is of no use to a refresh that could not read the cached list.
      const bool isLost = anew || (upward() && !cached());
      this->follow({.version = isLost ? "" : version, .upward = upward()}, Sync::Goal::onePage);
    });
  }

  void request(const cloud::ListPlace& place) override {
    auto request = std::make_unique<typename Pages::Request>();
    request->set_local_version(place.version);
    request->set_load_type(place.upward ? 0 : 1);
    logStep(Pages::kNetworkStep) << "upward:" << place.upward << ",finished:" << false
                                 << ",local_version:" << place.version << std::endl;
    logStep(Pages::kNetworkStep) << "load_type:" << request->load_type()
                                 << ",local_version:" << place.version << std::endl;
    xpNetService::sendList(Pages::kCommand, std::move(request), this->receiver(), load_.login);
  }

  cloud::PageEnd endOf(const Response& page) const override {
    // An empty page with a version tells that there is nothing newer.
    return {.version = page.server_version(),
            .finished = !page.server_version().empty(),
            .hasEntries = !Pages::entries(page).empty()};
  }

  bool use(const std::shared_ptr<const Response>& page, const typename Sync::Step& step) override {
    const cloud::ListChanges<Item> changes{.added = cloud::listIn(page, Pages::entries(*page))};
    // A first page also drops the entries that were loaded alone: its version knows nothing of
    // them.
    const bool isFirst = page->list_empty() || (upward() && !changes.empty());
    const auto stored =
        cloud::VersionStep::behind(isFirst ? "" : step.from.version, page->server_version());
    (cache().*Pages::kWrite)(load_.login, changes.added, stored);

    const auto entries =
        changes.applyTo(stored.replaces() ? nullptr : cached(), false, Pages::idOf);
    logStep(Pages::kNetworkStep) << "list_count:" << entries->size() << std::endl;
    finish(entries, Pages::flag(*page), 0);
    return true;
  }

  void fail(int code) override { finish(nullptr, true, code); }

  void finish(const ListOf<Item>& entries, bool flag, int code) {
    if (upward()) timeline_.refreshing.set(load_.login, nullptr);
    load_.finish(entries, flag, true, code);
  }

  Timeline& timeline_;
  const typename Timeline::Loads::Load load_;
};

}  // namespace

void xpCloudShareAlbumBiz::fetchShareAlbumFeedList(
    xpZelvarDataLoadType type, cloud::Timeline<ShareDirFeed>::Loads::Block block) {
  PageSync<FeedPages>::join(feed_, type, std::move(block));
}

void xpCloudShareAlbumBiz::fetchShareAlbumMessageList(
    xpZelvarDataLoadType type, cloud::Timeline<ShareDirMessage>::Loads::Block block) {
  PageSync<MessagePages>::join(messages_, type, std::move(block));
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
  const auto onResponse = [=](int code, const auto& response) {
    if (code != 0) return load.finish(nullptr, nullptr, true, code);
    cache().updateFeed(load.login, response);
    log();
    load.finish({response, &response->feed()}, response, true, 0);
  };
  xpNetService::sendList(kFeed, std::move(request), onResponse, load.login);
}
