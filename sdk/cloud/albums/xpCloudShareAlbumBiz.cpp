// The albums themselves and their members.

#include "sdk/cloud/albums/xpCloudShareAlbumBiz.h"

#include "sdk/cloud/albums/AlbumRequests.h"
#include "sdk/cloud/net/ListChanges.h"
#include "sdk/cloud/protocol/share.pb.h"

namespace {

using cloud::Dirkey;
using cloud::Login;
using namespace cloud::albums;
using namespace zelvar;

constexpr auto kInviteToAlbum = command<ZelvarShareAddV2MsgReq, ZelvarShareAddV2MsgRsp>(12100);
constexpr auto kCreateAlbum = command<ShareDirDirCreateMsgReq, ShareDirDirCreateMsgRsp>(245200);
constexpr auto kModifyAlbum = command<ShareDirDirModifyMsgReq, ShareDirDirModifyMsgRsp>(245201);
constexpr auto kDeleteAlbum = command<ShareDirDirDeleteMsgReq, ShareDirDirDeleteMsgRsp>(245202);
constexpr auto kJoinAlbum = command<ShareDirDirJoinMsgReq, ShareDirDirJoinMsgRsp>(245203);
constexpr auto kLeaveAlbum = command<ShareDirDirLeaveMsgReq, ShareDirDirLeaveMsgRsp>(245204);
constexpr auto kAlbumList = command<ShareDirDirListMsgReq, ShareDirDirListMsgRsp>(245205);
constexpr auto kAlbum = command<ShareDirDirMsgReq, ShareDirDirMsgRsp>(245206);

constexpr int kInvitation = 1;
enum class Query { albums = 0, redDots = 1 };

void requestAlbums(const Login& login, Query query,
                   const cloud::MessageBlock<ShareDirDirListMsgRsp>& onResponse) {
  cache().fetchDirListVersion(login, [=](const std::string& version, int) {
    auto request = std::make_unique<ShareDirDirListMsgReq>();
    request->set_query_type(static_cast<int>(query));
    request->set_local_version(version);
    xpNetService::sendList(kAlbumList, std::move(request), onResponse, login);
  });
}

void fetchDirFromNetwork(const xpCloudShareAlbumBiz::AlbumLoads::Load& load) {
  const auto log = [load] { logStep("fetchDirFromNetwork") << "dirkey:" << load.key << std::endl; };
  log();
  auto request = std::make_unique<ShareDirDirMsgReq>();
  request->set_dirkey(load.key.bytes);
  const auto onResponse = [=](int code, const auto& response) {
    if (code != 0) return load.finish(nullptr, true, code);
    const std::shared_ptr<const ShareDirDir> album(response, &response->dir());
    cache().updateDir(load.login, album);
    log();
    load.finish(album, true, 0);
  };
  xpNetService::sendList(kAlbum, std::move(request), onResponse, load.login);
}

}  // namespace

void xpCloudShareAlbumBiz::fetchShareAlbumList(AlbumListLoads::Block block) {
  const auto load = albumListLoads_.join({}, std::move(block));
  if (!load) return;
  const auto show = [load](const AlbumList& albums) {
    logStep("fetchDirListFromDatabase") << "list_count:" << albums->size() << std::endl;
    load->deliver(albums, false, 0);
  };
  if (const AlbumList albums = albums_.get(load->login)) {
    show(albums);
    return fetchDirListFromNetwork(*load);
  }
  cache().fetchDirList(load->login, [=, this](const AlbumList& albums, int code) {
    if (code == 0) {
      albums_.set(load->login, albums);
      show(albums);
    }
    fetchDirListFromNetwork(*load);
  });
}

void xpCloudShareAlbumBiz::fetchDirListFromNetwork(const AlbumListLoads::Load& load) {
  requestAlbums(load.login, Query::albums, [=, this](int code, const auto& response) {
    if (code != 0) return load.finish(nullptr, true, code);
    const AlbumList albums = cloud::listIn(response, response->dirs());
    cache().updateDirList(load.login, albums, response->server_version());
    albums_.set(load.login, albums);
    load.finish(albums, true, 0);
  });
}

void xpCloudShareAlbumBiz::fetchShareAlbumRedDot(std::function<void(AlbumList, int)> block) {
  const Login login = cloud::currentLogin();
  requestAlbums(login, Query::redDots, [=](int code, const auto& response) {
    if (code != 0) return block(nullptr, code);
    cache().updateDirListVersion(login, response->server_version());
    block(cloud::listIn(response, response->dirs()), 0);
  });
}

void xpCloudShareAlbumBiz::fetchShareAlbum(const Dirkey& dirkey, AlbumLoads::Block block) {
  const auto load = albumLoads_.join(dirkey, std::move(block));
  if (!load) return;
  cache().fetchShareRootDir(load->login, dirkey, [load](const auto& album, int code) {
    if (code == 0 && album) {
      logStep("fetchDirFromDatabase") << "dirkey:" << load->key << std::endl;
      load->deliver(album, false, 0);
    }
    fetchDirFromNetwork(*load);
  });
}

void xpCloudShareAlbumBiz::inviteShareAlbum(const DirItem& album, uint64_t ownerUin,
                                            TextBlock block) {
  auto request = std::make_unique<ZelvarShareAddV2MsgReq>();
  request->set_title("邀请您加入共享目录");
  request->set_share_type(kInvitation);
  ShareDirItem& item = *request->add_dirs();
  item.set_parent_dirkey(album.parent_dirkey());
  item.set_dirkey(album.dirkey());
  item.set_owner_uin(ownerUin);
  cloud::sendForResponse(kInviteToAlbum, std::move(request),
                         [block = std::move(block)](const auto& response, int code) {
                           block(response.share_link(), code);
                         });
}

void xpCloudShareAlbumBiz::joinShareAlbum(const Dirkey& dirkey, cloud::ResultBlock block) {
  auto request = std::make_unique<ShareDirDirJoinMsgReq>();
  request->set_dirkey(dirkey.bytes);
  cloud::sendForCode(kJoinAlbum, std::move(request), std::move(block));
}

void xpCloudShareAlbumBiz::leaveShareAlbum(const Dirkey& dirkey, uint64_t member,
                                           cloud::ResultBlock block) {
  auto request = std::make_unique<ShareDirDirLeaveMsgReq>();
  request->set_dirkey(dirkey.bytes);
  request->set_uin(member);
  cloud::sendAndApply(kLeaveAlbum, std::move(request), std::move(block),
                      [=, this](const Login& login, const auto&) {
                        if (member == 0) forgetAlbum(login, dirkey);
                      });
}

void xpCloudShareAlbumBiz::createShareAlbum(std::unique_ptr<ShareDirDirCreateMsgReq> request,
                                            cloud::ResponseBlock<ShareDirDirCreateMsgRsp> block,
                                            const std::string& requestName) {
  cloud::sendForResponse(kCreateAlbum.named(requestName), std::move(request), std::move(block));
}

void xpCloudShareAlbumBiz::modifyShareAlbum(std::unique_ptr<ShareDirDirModifyMsgReq> request,
                                            cloud::ResultBlock block) {
  cloud::sendForCode(kModifyAlbum, std::move(request), std::move(block));
}

void xpCloudShareAlbumBiz::deleteShareAlbum(std::unique_ptr<ShareDirDirDeleteMsgReq> request,
                                            cloud::ResultBlock block) {
  const Dirkey dirkey{request->dirkey()};
  cloud::sendAndApply(kDeleteAlbum, std::move(request), std::move(block),
                      [=, this](const Login& login, const auto&) { forgetAlbum(login, dirkey); });
}

/// The network may go before the next load. The album would then be back.
void xpCloudShareAlbumBiz::forgetAlbum(const Login& login, const Dirkey& dirkey) {
  cache().deleteDir(login, dirkey);
  albums_.with(login, [&](AlbumList& albums) {
    if (!albums) return;
    auto others = *albums;
    std::erase_if(others, [&](const auto& each) { return each->dir().dirkey() == dirkey.bytes; });
    albums = cloud::makeList<ShareDirDir>(std::move(others));
  });
}

void xpCloudShareAlbumBiz::reset() {
  albums_.reset();
  albumListLoads_.clear();
  albumLoads_.clear();
  folderLoads_.clear();
  fileLoads_.clear();
  feedLoads_.clear();
  fileCommentLoads_.clear();
  feedCommentLoads_.clear();
  feed_.loads.clear();
  feed_.refreshing.reset();
  messages_.loads.clear();
  messages_.refreshing.reset();
}
