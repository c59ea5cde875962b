#include "sdk/cloud/albums/FolderSync.h"

#include <utility>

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

FolderSync::FolderSync(Load load, AlbumId album, std::atomic<uint64_t>& listWrites)
    : load_(std::move(load)), album_(std::move(album)), listWrites_(listWrites) {}

void FolderSync::fetchFileListFromDatabase() {
  cache().fetchDirFileList(
      load_.login, load_.key,
      [this, self = shared_from_this()](FileList files, DirList dirs, int code) {
        if (code == 0) {
          files_ = std::move(files);
          dirs_ = std::move(dirs);
          logCount("fetchFileListFromDatabase");
          load_.deliver(files_, dirs_, false, 0);
        }
        fetchFileListFromNetwork();
      });
}

void FolderSync::fetchFileListFromNetwork() {
  logStep(kNetworkStep) << "dirkey:" << load_.key << std::endl;
  cache().fetchDirFileVersion(load_.login, load_.key,
                              [this, self = shared_from_this()](std::string version, int code) {
                                if (code != 0) {
                                  logStep(kNetworkStep) << "errorcode:" << code << std::endl;
                                  return load_.finish(nullptr, nullptr, true, code);
                                }
                                // Changes are of no use without the list that they change.
                                if (!files_ || version.empty()) return loadAnew();
                                upward_ = true;
                                version_ = std::move(version);
                                requestPage();
                              });
}

void FolderSync::loadAnew() {
  files_ = makeList<FileItem>();
  dirs_ = makeList<DirItem>();
  upward_ = false;
  version_.reset();
  requestPage();
}

void FolderSync::requestPage() {
  auto request = album_.request<ShareDirFileListMsgReq>();
  request->set_dirkey(load_.key.bytes);
  request->set_local_version(version_.value_or(""));
  request->set_load_type(upward_ ? 0 : 1);
  logStep(kNetworkStep) << "dirkey:" << load_.key << ",upward:" << upward_ << ",finished:" << false
                        << ",local_version:" << request->local_version() << std::endl;
  logStep(kNetworkStep) << "dirkey:" << load_.key << ",load_type:" << request->load_type()
                        << ",local_version:" << request->local_version() << std::endl;
  const auto onResponse = [this, self = shared_from_this()](int code, const auto& page) {
    if (code != 0) return load_.finish(nullptr, nullptr, true, code);
    usePage(*page);
  };
  xpNetService::sendRecv(kListFolder, std::move(request), onResponse, load_.login);
}

void FolderSync::usePage(const ShareDirFileListMsgRsp& page) {
  // The service has lost what it knew at that version.
  const bool isLost = page.finish_flag() && page.server_version().empty() && page.files().empty() &&
                      page.dirs().empty() && !version_.value_or("").empty();
  if (isLost && !std::exchange(hasBegunAnew_, true)) return loadAnew();

  const auto files = ListChanges<FileItem>::split(page.files(), kIsRemoved);
  const auto dirs = ListChanges<DirItem>::split(page.dirs(), kIsRemoved);
  const VersionStep step{.from = version_, .to = page.server_version()};
  ++listWrites_;
  cache().updateDirFileList(load_.login, load_.key, files, dirs, step);

  const bool hasChanges = !files.empty() || !dirs.empty();
  if (hasChanges) {
    files_ = files.applyTo(files_, upward_, std::mem_fn(&FileItem::file_id));
    dirs_ = dirs.applyTo(dirs_, upward_, std::mem_fn(&DirItem::dirkey));
    logCount(kNetworkStep);
    load_.deliver(files_, dirs_, false, 0);
  }

  // A page that leads nowhere would be requested for ever.
  const bool ended = page.finish_flag() || (!hasChanges && step.to == step.from.value_or(""));
  const bool finished = ended && !upward_;
  upward_ = upward_ && !ended;
  version_ = step.to;
  logStep(kNetworkStep) << "next_upward:" << upward_ << ",next_finished:" << finished
                        << ",server_version:" << step.to << std::endl;
  if (!finished) return requestPage();
  logCount(kNetworkStep);
  load_.finish(files_, dirs_, true, 0);
}

void FolderSync::logCount(std::string_view step) const {
  logStep(step) << "dirkey:" << load_.key << ",list_count:" << files_->size() << std::endl;
}

}  // namespace cloud::albums
