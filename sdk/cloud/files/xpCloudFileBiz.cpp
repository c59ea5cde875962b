#include "sdk/cloud/files/xpCloudFileBiz.h"

#include <utility>

#include "base/Process.h"
#include "sdk/cloud/net/Logger.h"
#include "sdk/cloud/net/xpNetService.h"
#include "sdk/cloud/protocol/library.pb.h"

namespace {

using cloud::Command;
using cloud::Logger;
using zelvar::FileItem;

constexpr Command<zelvar::LibPicVideoInfoListGetMsgReq, zelvar::LibPicVideoInfoListGetMsgRsp>
    kListTimes{"lib3_get", 26114};
constexpr Command<zelvar::DiskFileBatchQueryMsgReq, zelvar::DiskFileBatchQueryMsgRsp> kQueryFiles{
    "disk_get", 2206};
constexpr int kStarredFiles = 101;
constexpr int kPicturesAndVideos = 24;
constexpr int kTimesInPage = 1000;
/// Stored like the version of a list once that of the pictures and videos had to begin anew.
constexpr int kLossNote = -26114;

// Pages in a row that bring nothing and lead nowhere, before a list is given up.
constexpr int kMaxEmptyPages = 3;

void fail(const cloud::CategoryBlock& block, xpZelvarDataFrom source, int code) {
  block(nullptr, nullptr, false, true, source, code);
}

/// A list that is being brought up to date, page after page.
struct Chain {
  cloud::Login login;
  int category;
  cloud::CategoryBlock block;
  cloud::KeepBlock keep;
  bool refresh;                 // asks for the news first
  bool whole;                   // goes on until the service has no more
  bool completeBefore = false;  // the cache held all there was when the chain began
  bool hasBegunAnew = false;
  int emptyPages = 0;

  Logger& beginLine(Logger& line) const {
    return line << "xpCloudFileBiz::fetchFileList - "
                << "fileType:" << category;
  }
};
using ChainPtr = std::shared_ptr<Chain>;

struct Next {
  bool upward;
  bool finished;
};

Next nextOf(const Chain& chain, bool upward, bool serverFinished) {
  if (!chain.whole) return {.upward = true, .finished = !upward || serverFinished};
  if (!upward) return {.upward = false, .finished = serverFinished};
  // The news are in. A list that was cut off goes on where it stopped.
  return {.upward = !serverFinished || chain.completeBefore,
          .finished = serverFinished && chain.completeBefore};
}

void requestFirstPage(const ChainPtr& chain);
void requestPage(const ChainPtr& chain, bool upward, const cloud::ListState& state);

void usePage(const ChainPtr& chain, bool upward, const cloud::ListState& state,
             const xpCloudFileDBService::RequestToken& token, const cloud::CategoryPage& page) {
  const Next next = nextOf(*chain, upward, page.finished());
  const bool leadsNowhere = page.leadsNowhere(state.version);
  if (leadsNowhere && !next.finished) {
    if (++chain->emptyPages < kMaxEmptyPages) return requestPage(chain, upward, state);
    return fail(chain->block, xpZelvarDataFrom::network, cloud::responseNotRead);
  }
  chain->emptyPages = 0;
  const bool isLost = page.hasLost(state.version);
  if (isLost && chain->category == kPicturesAndVideos) {
    cloud::fileCache().updateCloudFileVersion(chain->login, kLossNote, "lost");
  }
  if (!leadsNowhere && !cloud::fileCache().updateCloudFileList(chain->login, token, chain->category,
                                                               page, state, upward)) {
    return requestPage(chain, upward, state);
  }
  Logger outcome;
  chain->beginLine(outcome) << ",upward:" << upward << ",server_finish:" << page.finishFlag
                            << ",server_version:" << page.version << std::endl;
  Logger decision;
  chain->beginLine(decision);
  if (chain->whole) decision << ",next_upward:" << next.upward;
  decision << ",next_finished:" << next.finished << std::endl;
  if (isLost && !std::exchange(chain->hasBegunAnew, true)) return requestFirstPage(chain);
  if (isLost && upward) {  // a disk that fails has kept the version
    return fail(chain->block, xpZelvarDataFrom::network, cloud::responseNotRead);
  }

  const bool more = chain->whole ? !next.finished : upward || !page.finished();
  const auto deliver = [=] {
    chain->block(page.added, page.removed, more, next.finished, xpZelvarDataFrom::network, 0);
  };
  if (!next.finished) {
    deliver();
    return requestPage(chain, next.upward, {.version = page.version, .loadSince = state.loadSince});
  }
  cloud::fileCache().finishCloudFileLoad(
      chain->login, chain->category, page.version, chain->keep, [=](int code) {
        if (code == cloud::notSignedIn) return fail(chain->block, xpZelvarDataFrom::network, code);
        deliver();
      });
}

void requestPage(const ChainPtr& chain, bool upward, const cloud::ListState& state) {
  Logger line;
  chain->beginLine(line) << ",upward:" << upward << ",local_version:" << state.version << std::endl;
  xpCloudFileNetService::sendRecv(
      chain->login, chain->category, state.version, upward,
      [=, token = cloud::fileCache().ask()](int code, const cloud::CategoryPage& page) {
        if (code != 0) return fail(chain->block, xpZelvarDataFrom::network, code);
        Logger line;
        chain->beginLine(line) << ",addList:" << page.added->size()
                               << ",deleteList:" << page.removed->size() << std::endl;
        usePage(chain, upward, state, token, page);
      });
}

/// Follows the version that is stored now.
void requestFirstPage(const ChainPtr& chain) {
  cloud::fileCache().fetchCloudFileVersion(
      chain->login, chain->category, [=](const cloud::ListState& state, int code) {
        if (code != 0) return fail(chain->block, xpZelvarDataFrom::database, code);
        chain->completeBefore = state.isComplete();
        // Only the end of a load that has begun anew shows what is gone.
        chain->whole |= state.isLoadedAnew() || (state.version.empty() && chain->hasBegunAnew);
        requestPage(chain, chain->refresh && !state.version.empty(), state);
      });
}

/// Asks the service for what the cache lacks.
void fetchFromNetwork(const cloud::Login& login, int category, bool refresh, bool whole,
                      cloud::CategoryBlock block, cloud::KeepBlock keep) {
  requestFirstPage(std::make_shared<Chain>(Chain{.login = login,
                                                 .category = category,
                                                 .block = std::move(block),
                                                 .keep = std::move(keep),
                                                 .refresh = refresh,
                                                 .whole = whole}));
}

using TimesBlock =
    std::function<void(std::shared_ptr<const zelvar::LibPicVideoInfoListGetMsgRsp>, int code)>;

void requestTimes(const cloud::Login& login, const std::string& version, int emptyPages,
                  const TimesBlock& block) {
  auto request = std::make_unique<zelvar::LibPicVideoInfoListGetMsgReq>();
  request->set_local_version(version);
  request->set_page_size(kTimesInPage);
  xpNetService::sendRecv(
      kListTimes, std::move(request),
      [=](int code, const auto& page) {
        if (code != 0) return block(nullptr, code);
        const std::string& reached = page->server_version();
        const bool finished = page->finish_flag() != 0;
        if (finished && page->items().empty() && reached.empty() && !version.empty()) {
          return block(nullptr, xpCloudFileBiz::kVersionLost);
        }
        if (!finished && page->items().empty() && (reached.empty() || reached == version)) {
          if (emptyPages + 1 == kMaxEmptyPages) return block(nullptr, cloud::responseNotRead);
          return requestTimes(login, version, emptyPages + 1, block);
        }
        cloud::fileCache().updateCloudFileVersion(login, kListTimes.number, reached);
        block(page, 0);
        if (!finished) requestTimes(login, reached, 0, block);
      },
      login);
}

}  // namespace

void xpCloudFileBiz::fetchFileList(int category, bool refresh, Held held, CategoryBlock block,
                                   cloud::KeepBlock keep) {
  if (refresh) held = {};
  const cloud::Login login = cloud::currentLogin();
  cloud::fileCache().fetchCloudFileList(
      login, category, held.certain, held.count - held.certain + cloud::xpDBServicePageSize,
      [=, block = std::move(block), keep = std::move(keep)](const cloud::FileList& files,
                                                            const cloud::FileList&, bool more, bool,
                                                            xpZelvarDataFrom source, int code) {
        const bool askService = refresh || code != 0 || !more;
        // What was read before a failure is good; the service reports how the call ends.
        if (!files->empty()) block(files, nullptr, more, !askService, source, 0);
        if (askService) fetchFromNetwork(login, category, refresh, false, block, keep);
      });
}

void xpCloudFileBiz::fetchFileListRecursively(int category, uint32_t held, CategoryBlock block,
                                              cloud::KeepBlock keep) {
  const cloud::Login login = cloud::currentLogin();
  cloud::fileCache().fetchCloudFileListRecursively(
      login, category, held,
      [=, block = std::move(block), keep = std::move(keep)](
          const cloud::FileList& files, const cloud::FileList&, bool, bool finished,
          xpZelvarDataFrom source, int) {
        Logger() << "xpCloudFileBiz::fetchFileList - "
                 << "fileType:" << category << ",addList:" << files->size() << std::endl;
        if (!files->empty()) block(files, nullptr, true, false, source, 0);
        if (finished) fetchFromNetwork(login, category, true, true, block, keep);
      });
}

void xpCloudFileBiz::fetchStarFileList(CategoryBlock block) {
  xpCloudFileNetService::sendRecv(
      cloud::currentLogin(), kStarredFiles, "", true,
      [block = std::move(block)](int code, const cloud::CategoryPage& page) {
        if (code != 0) return fail(block, xpZelvarDataFrom::network, code);
        block(page.added, nullptr, false, true, xpZelvarDataFrom::network, 0);
      });
}

void xpCloudFileBiz::fetchFile(const cloud::FileId& id, const Dirkey& parent,
                               std::function<void(cloud::FilePtr file, int code)> block) {
  cloud::fileCache().fetchCloudFileList(
      cloud::currentLogin(), id, parent,
      [block = std::move(block)](const cloud::FileList& files, int code) {
        block(files->empty() ? nullptr : files->front(), code);
      });
}

void xpCloudFileBiz::searchFileFromDB(const std::string& keyword, uint32_t limit,
                                      xpCloudFileDBService::FilesBlock block) {
  cloud::fileCache().searchFile(cloud::currentLogin(), keyword, limit, std::move(block));
}

void xpCloudFileBiz::fetchPicVideoInfo(TimesBlock block) {
  const cloud::Login login = cloud::currentLogin();
  cloud::fileCache().fetchCloudFileVersion(
      login, kLossNote, [=, this, block = std::move(block)](const cloud::ListState& note, int) {
        const bool anew = beginsAnew_.get(login);
        const auto answer = [=, this](const auto& page, int code) {
          if (code == kVersionLost) beginsAnew_.set(login, true);
          if (code == 0 && anew && beginsAnew_.get(login)) {
            beginsAnew_.set(login, false);
            cloud::fileCache().updateCloudFileVersion(login, kLossNote, "");
          }
          block(page, code);
        };
        if (!note.version.empty() && !anew) return answer(nullptr, kVersionLost);
        cloud::fileCache().fetchCloudFileVersion(
            login, kListTimes.number, [=](const cloud::ListState& state, int code) {
              if (code != 0) return answer(nullptr, code);
              requestTimes(login, anew ? "" : state.version, 0, answer);
            });
      });
}

void xpCloudFileBiz::fetchFileInfo(
    const cloud::FileList& files,
    std::function<void(std::shared_ptr<const zelvar::DiskFileBatchQueryMsgRsp>, int code)> block) {
  auto request = std::make_unique<zelvar::DiskFileBatchQueryMsgReq>();
  for (const auto& file : *files) {
    zelvar::DiskSimpleFileItem& entry = *request->add_files();
    entry.set_file_id(file->file_id());
    entry.set_parent_dirkey(file->parent_dirkey());
  }
  xpNetService::sendRecv(kQueryFiles, std::move(request),
                         [block = std::move(block)](int code, const auto& response) {
                           block(code == 0 ? response : nullptr, code);
                         });
}
