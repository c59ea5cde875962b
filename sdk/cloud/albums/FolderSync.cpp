#include "sdk/cloud/albums/FolderSync.h"

#include "sdk/cloud/albums/AlbumRequests.h"
#include "sdk/cloud/net/ListChanges.h"
#include "sdk/cloud/protocol/albumfile.pb.h"

namespace cloud::albums {
namespace {

using namespace zelvar;

constexpr auto kListFolder = command<ShareDirFileListMsgReq, ShareDirFileListMsgRsp>(245222);
constexpr const char* kNetworkStep = "fetchFileListFromNetwork";

constexpr auto kIsRemoved = [](const auto& item) { return item.change_status() == 1; };

}  // namespace

void FolderSync::loadFromCache() {
  cache().fetchDirFileList(
      load_.login, load_.key,
      [this, self = shared_from_this()](FileList files, DirList dirs, int code) {
        if (code == 0) {
          files_ = std::move(files);
          dirs_ = std::move(dirs);
          logCount("fetchFileListFromDatabase");
          load_.deliver(files_, dirs_, false, 0);
        }
        start();
      });
}

void FolderSync::begin(bool anew) {
  logStep(kNetworkStep) << "dirkey:" << load_.key << std::endl;
  // Changes are of no use without the list that they change.
  if (anew || !files_) return loadAnew();
  cache().fetchDirFileVersion(load_.login, load_.key,
                              [this, self = shared_from_this()](std::string version, int code) {
                                if (code != 0) {
                                  logStep(kNetworkStep) << "errorcode:" << code << std::endl;
                                  return fail(code);
                                }
                                if (version.empty()) return loadAnew();
                                follow({.version = std::move(version), .upward = true}, Goal::all);
                              });
}

void FolderSync::loadAnew() {
  files_ = makeList<FileItem>();
  dirs_ = makeList<DirItem>();
  follow({}, Goal::all);
}

void FolderSync::request(const ListPlace& place) {
  auto request = album_.request<ShareDirFileListMsgReq>();
  request->set_dirkey(load_.key.bytes);
  request->set_local_version(place.version);
  request->set_load_type(place.upward ? 0 : 1);
  logStep(kNetworkStep) << "dirkey:" << load_.key << ",upward:" << place.upward
                        << ",finished:" << false << ",local_version:" << place.version << std::endl;
  logStep(kNetworkStep) << "dirkey:" << load_.key << ",load_type:" << request->load_type()
                        << ",local_version:" << place.version << std::endl;
  xpNetService::sendList(kListFolder, std::move(request), receiver(), load_.login);
}

PageEnd FolderSync::endOf(const ShareDirFileListMsgRsp& page) const {
  return {.version = page.server_version(),
          .finished = page.finish_flag(),
          .hasEntries = !page.files().empty() || !page.dirs().empty()};
}

bool FolderSync::use(const std::shared_ptr<const ShareDirFileListMsgRsp>& page, const Step& step) {
  const auto files = ListChanges<FileItem>::split(page->files(), kIsRemoved);
  const auto dirs = ListChanges<DirItem>::split(page->dirs(), kIsRemoved);
  cache().updateDirFileList(load_.login, load_.key, files, dirs,
                            VersionStep::behind(step.from.version, page->server_version()));
  files_ = files.applyTo(files_, step.from.upward, std::mem_fn(&FileItem::file_id));
  dirs_ = dirs.applyTo(dirs_, step.from.upward, std::mem_fn(&DirItem::dirkey));
  // Each delivery costs as much as the list is long, so a long load makes fewer and fewer.
  added_ += files.added->size() + dirs.added->size();
  if ((!files.empty() || !dirs.empty()) && added_ >= shown_) deliver();
  logStep(kNetworkStep) << "next_upward:" << step.next.upward << ",next_finished:" << step.isLast
                        << ",server_version:" << step.next.version << std::endl;
  if (step.isLast) {
    logCount(kNetworkStep);
    load_.finish(files_, dirs_, true, 0);
  }
  return true;
}

void FolderSync::fail(int code) {
  if (added_ > 0) deliver();  // what has come before it
  load_.finish(nullptr, nullptr, true, code);
}

void FolderSync::deliver() {
  shown_ = files_->size() + dirs_->size();
  added_ = 0;
  logCount(kNetworkStep);
  load_.deliver(files_, dirs_, false, 0);
}

void FolderSync::logCount(std::string_view step) const {
  logStep(step) << "dirkey:" << load_.key << ",list_count:" << files_->size() << std::endl;
}

}  // namespace cloud::albums
