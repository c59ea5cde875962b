#include "sdk/cloud/files/xpCloudDirBiz.h"

#include <optional>
#include <utility>

#include "base/Process.h"
#include "sdk/cloud/net/Logger.h"
#include "sdk/cloud/net/xpNetService.h"
#include "sdk/cloud/protocol/directory.pb.h"

namespace {

using cloud::Dirkey;
using cloud::Entries;
using cloud::Logger;

constexpr cloud::Command<zelvar::DiskDirChangedTimeStampGetMsgReq,
                         zelvar::DiskDirChangedTimeStampGetMsgRsp>
    kListChangedDirs{"disk_get", 2223};

/// What the service says of a directory that is not there.
constexpr int kDirectoryMissing = 1019;

const std::string listing = "xpCloudDirBiz::fetchDirFileList - ";
const std::string walking = "xpCloudDirBiz::fetchDirFileListRecursively - ";

void logCounts(const std::string& name, const Dirkey& dirkey, xpZelvarDataFrom source,
               const Entries& entries) {
  const char* const place = source == xpZelvarDataFrom::database ? ",database" : ",memory";
  Logger() << name << "dirkey:" << dirkey << place << "_dir_list_count:" << entries.dirs->size()
           << place << "_file_list_count:" << entries.files->size() << std::endl;
}

}  // namespace

/// A directory that is being brought up to date.
struct xpCloudDirBiz::Sync {
  cloud::Login login;
  Dirkey dirkey;
  bool startedByWalk = false;

  // Guarded by the tree's mutex.
  std::vector<ListingBlock> waiting = {};
  bool listed = false;  // for a caller, not only for the walk
  ResultBlock walkGoesOn = {};

  // The chain's own.
  int emptyPages = 0;  // in a row
  bool hasBegunAnew = false;
  size_t shown = 0;          // entries at the last delivery
  size_t added = 0;          // since then
  std::string version = {};  // at the end

  const std::string& logName() const { return startedByWalk ? walking : listing; }
};

struct xpCloudDirBiz::Walk {
  cloud::Login login;
  Dirkey start;
  WalkBlock block;
};

bool xpCloudDirBiz::enter(const cloud::Login& login) {
  if (login_ == login) return true;
  if (login.number < login_.number) return false;
  login_ = login;
  clear();
  return true;
}

void xpCloudDirBiz::clear() {
  ++epoch_;
  memory_.clear();
  syncs_.clear();
  due_.clear();
  walk_.reset();
}

void xpCloudDirBiz::reset() {
  const Lock lock(mutex_);
  clear();
}

bool xpCloudDirBiz::runs(const SyncPtr& sync) const {
  const auto found = syncs_.find(sync->dirkey);
  return found != syncs_.end() && found->second == sync;
}

void xpCloudDirBiz::fetchDirFileList(const Dirkey& dirkey, ListingBlock block) {
  const cloud::Login login = cloud::currentLogin();
  Entries known = cloud::DirMemory::nothing();
  {
    const Lock lock(mutex_);
    if (enter(login)) known = memory_.of(dirkey);
  }
  logCounts(listing, dirkey, xpZelvarDataFrom::memory, known);
  block(known.dirs, known.files, false, xpZelvarDataFrom::memory, 0);

  // Only now: a sync that runs may deliver from another thread, and what memory holds comes first.
  SyncPtr started;
  bool signedOut = false;
  {
    const Lock lock(mutex_);
    signedOut = !enter(login);
    if (!signedOut) {
      SyncPtr& sync = syncs_[dirkey];
      if (!sync) started = sync = std::make_shared<Sync>(Sync{.login = login, .dirkey = dirkey});
      sync->waiting.push_back(block);
      sync->listed = true;
    }
  }
  if (signedOut) {
    return block(nullptr, nullptr, true, xpZelvarDataFrom::database, cloud::notSignedIn);
  }
  if (started) loadFromCache(started);
}

void xpCloudDirBiz::loadFromCache(const SyncPtr& sync) {
  std::optional<uint64_t> ownChanges;
  {
    const Lock lock(mutex_);
    const Entries known = memory_.of(sync->dirkey);
    if (known.dirs->empty() && known.files->empty()) ownChanges = ownChanges_;
  }
  if (!ownChanges) return readVersion(sync);

  const auto use = [=, this](const Entries& entries, int code) {
    if (code != 0) return readVersion(sync);
    bool outdated = false;
    {
      const Lock lock(mutex_);
      if (!runs(sync)) return;
      // Something was deleted or moved after the rows were read.
      outdated = *ownChanges != ownChanges_;
      if (!outdated) memory_.set(sync->dirkey, entries);
    }
    if (outdated) return loadFromCache(sync);
    deliver(sync, xpZelvarDataFrom::database);
    readVersion(sync);
  };
  cloud::fileCache().fetchCloudDirFileList(sync->login, sync->dirkey, use);
}

void xpCloudDirBiz::readVersion(const SyncPtr& sync) {
  Logger() << sync->logName() << "dirkey:" << sync->dirkey << std::endl;
  const auto use = [=, this](const cloud::ListState& state, int code) {
    if (code != 0) {
      Logger() << sync->logName() << "dirkey:" << sync->dirkey << ",errorcode:" << code
               << std::endl;
      return finish(sync, xpZelvarDataFrom::database, code);
    }
    bool goesOn = false;
    {
      const Lock lock(mutex_);
      if (!runs(sync)) return;
      // Changes since a version are of use only to who knows the rest, and the end of a load that
      // was cut off only to who knows what it has named.
      goesOn = !state.version.empty() && memory_.holds(sync->dirkey) &&
               (state.loadSince == 0 || memory_.hasLoadedTo(sync->dirkey, state.version));
      if (!goesOn) memory_.beginLoad(sync->dirkey);
    }
    requestPage(sync, goesOn, goesOn ? state : state.fromTheBeginning());
  };
  cloud::fileCache().fetchCloudDirVersion(sync->login, sync->dirkey, use);
}

void xpCloudDirBiz::requestPage(const SyncPtr& sync, bool upward, const cloud::ListState& state) {
  Logger() << sync->logName() << "dirkey:" << sync->dirkey << ",upward:" << upward
           << ",finished:" << false << ",local_version:" << state.version << std::endl;
  xpCloudDirNetService::sendRecv(
      sync->login, sync->dirkey, state.version, upward,
      [=, this, token = cloud::fileCache().ask()](int code, const cloud::DirPage& page) {
        if (code != 0) {
          if (sync->startedByWalk) {
            Logger() << sync->logName() << "dirkey:" << sync->dirkey << ",errorcode:" << code
                     << std::endl;
          }
          if (code == kDirectoryMissing && !forget(sync, token)) {
            return requestPage(sync, upward, state);
          }
          return finish(sync, xpZelvarDataFrom::network, code);
        }
        usePage(sync, upward, state, token, page);
      });
}

void xpCloudDirBiz::usePage(const SyncPtr& sync, bool upward, const cloud::ListState& state,
                            const xpCloudFileDBService::RequestToken& token,
                            const cloud::DirPage& page) {
  if (page.leadsNowhere(state.version)) {
    constexpr int kMaxEmptyPages = 3;
    if (++sync->emptyPages < kMaxEmptyPages) return requestPage(sync, upward, state);
    return finish(sync, xpZelvarDataFrom::network, cloud::responseNotRead);
  }
  sync->emptyPages = 0;

  bool accepted = false;
  {
    const Lock lock(mutex_);
    if (!runs(sync)) return;
    accepted =
        cloud::fileCache().updateCloudDirFileList(sync->login, token, sync->dirkey, page, state);
    if (accepted) {
      memory_.apply(sync->dirkey, page, upward);
      for (const auto& dirs : {page.dirsAdded, page.dirsDeleted}) {
        for (const auto& dir : *dirs) due_.insert(cloud::keyOf(*dir));
      }
    }
  }
  // A load begins anew, so that it also answers for what was moved in meanwhile.
  if (!accepted && state.version.empty()) return readVersion(sync);
  if (!accepted) return requestPage(sync, upward, state);
  const bool isLost = page.hasLost(state.version);
  if (isLost && !std::exchange(sync->hasBegunAnew, true)) return readVersion(sync);
  if (isLost && upward) return finish(sync, xpZelvarDataFrom::network, cloud::responseNotRead);
  // Each delivery costs as much as the list is long, so a long load makes fewer and fewer.
  sync->added += page.dirsAdded->size() + page.filesAdded->size();
  if (page.hasEntries() && sync->added >= sync->shown) deliver(sync, xpZelvarDataFrom::network);
  goOn(sync, upward, state, page);
}

/// With the next page, or to the end.
void xpCloudDirBiz::goOn(const SyncPtr& sync, bool upward, const cloud::ListState& state,
                         const cloud::DirPage& page) {
  const bool nextUpward = upward && !page.finished;
  const bool finished = !upward && page.finished;
  Logger line;
  line << sync->logName() << "dirkey:" << sync->dirkey << ",next_upward:" << nextUpward
       << ",next_finished:" << finished;
  if (sync->startedByWalk) line << ",server_finish" << page.finished;
  line << ",server_version:" << page.version << std::endl;
  if (!finished) {
    return requestPage(sync, nextUpward, {.version = page.version, .loadSince = state.loadSince});
  }
  sync->version = page.version;
  if (state.loadSince != 0) return finishLoad(sync);
  finish(sync, xpZelvarDataFrom::network, 0);
}

void xpCloudDirBiz::finishLoad(const SyncPtr& sync) {
  const auto takeOut = [=, this](const Entries& gone, int) {
    {
      const Lock lock(mutex_);
      if (runs(sync)) {
        memory_.remove(gone);
        for (const auto& dir : *gone.dirs) due_.insert(cloud::keyOf(*dir));
      }
    }
    finish(sync, xpZelvarDataFrom::network, 0);
  };
  std::unique_lock lock(mutex_);
  const size_t files = memory_.confirmedFiles(sync->dirkey);
  lock.unlock();
  cloud::fileCache().finishCloudDirLoad(sync->login, sync->dirkey, sync->version, files, takeOut);
}

void xpCloudDirBiz::deliver(const SyncPtr& sync, xpZelvarDataFrom source) {
  std::vector<ListingBlock> waiting;
  Entries known;
  uint64_t epoch = 0;
  {
    const Lock lock(mutex_);
    if (!runs(sync)) return;
    waiting = sync->waiting;
    known = memory_.of(sync->dirkey);
    epoch = epoch_;
  }
  sync->shown = source == xpZelvarDataFrom::network ? known.dirs->size() + known.files->size() : 0;
  sync->added = 0;
  call(*sync, waiting, known, epoch, false, source, 0);
}

void xpCloudDirBiz::finish(const SyncPtr& sync, xpZelvarDataFrom source, int code) {
  if (code != 0 && sync->added > 0) deliver(sync, source);  // what has come before it
  Entries known;
  uint64_t epoch = 0;
  {
    const Lock lock(mutex_);
    if (!runs(sync)) return;
    syncs_.erase(sync->dirkey);
    if (code == 0) {
      memory_.endLoad(sync->dirkey);
      known = memory_.of(sync->dirkey);
    }
    epoch = epoch_;
  }
  // Nobody can join any more, so the sync is this chain's alone.
  call(*sync, sync->waiting, known, epoch, true, source, code);
  if (sync->walkGoesOn) sync->walkGoesOn(code);
}

/// A deleted directory is still named by its parent's changes. Without this its files would stay in
/// searches and categories.
bool xpCloudDirBiz::forget(const SyncPtr& sync, const xpCloudFileDBService::RequestToken& token) {
  const Dirkey& dirkey = sync->dirkey;
  const Lock lock(mutex_);
  if (!runs(sync)) return true;
  if (!cloud::fileCache().forgetCloudDir(sync->login, token, dirkey)) return false;
  const Entries entries = memory_.of(dirkey);
  for (const auto& dir : *entries.dirs) due_.insert(cloud::keyOf(*dir));
  memory_.drop(dirkey);
  if (!due_.contains(dirkey)) cloud::fileCache().deleteCloudDirkeyList(sync->login, dirkey, "");
  return true;
}

void xpCloudDirBiz::call(const Sync& sync, const std::vector<ListingBlock>& waiting,
                         const Entries& entries, uint64_t epoch, bool finished,
                         xpZelvarDataFrom source, int code) {
  if (waiting.empty()) return;
  if (code == 0) logCounts(listing, sync.dirkey, source, entries);
  for (const ListingBlock& block : waiting) {
    {
      const Lock lock(mutex_);
      if (epoch != epoch_) return;  // one of them has signed out
    }
    block(entries.dirs, entries.files, finished, source, code);
  }
}

void xpCloudDirBiz::fetchDirFileListRecursively(const Dirkey& dirkey, WalkBlock block) {
  const cloud::Login login = cloud::currentLogin();
  WalkPtr started;
  {
    const Lock lock(mutex_);
    if (enter(login) && !walk_) {
      started = walk_ = std::make_shared<Walk>(Walk{login, dirkey, block});
    }
  }
  if (!started) {
    constexpr int kRefused = -1;
    return block(dirkey, nullptr, nullptr, true, xpZelvarDataFrom::memory, kRefused);
  }
  refreshDue(started);
}

void xpCloudDirBiz::refreshDue(const WalkPtr& walk) {
  const auto askForMore = [=, this](const cloud::ListState& state, int code) {
    code == 0 ? requestChangedDirs(walk, state.version) : visit(walk, walk->start);
  };
  const auto use = [=, this](const cloud::DirkeySet& dirkeys, int code) {
    if (code != 0) return visit(walk, walk->start);
    {
      const Lock lock(mutex_);
      if (walk_ != walk) return;
      due_.insert(dirkeys.begin(), dirkeys.end());
    }
    cloud::fileCache().fetchCloudFileVersion(walk->login, kListChangedDirs.number, askForMore);
  };
  cloud::fileCache().fetchCloudDirkeyList(walk->login, use);
}

void xpCloudDirBiz::requestChangedDirs(const WalkPtr& walk, const std::string& version) {
  auto request = std::make_unique<zelvar::DiskDirChangedTimeStampGetMsgReq>();
  request->set_local_version(version);
  xpNetService::sendRecv(
      kListChangedDirs, std::move(request),
      [=, this](int code, const auto& response) {
        if (code == 0 && !response->ignore_answer()) {
          cloud::DirkeySet changed;
          for (const auto& dir : response->dirs()) changed.insert({dir.dirkey()});
          const Lock lock(mutex_);
          if (walk_ != walk) return;
          due_.insert(changed.begin(), changed.end());
          cloud::fileCache().insertCloudDirkeyList(walk->login, changed, kListChangedDirs.number,
                                                   response->server_version());
        }
        visit(walk, walk->start);
      },
      walk->login);
}

void xpCloudDirBiz::visit(const WalkPtr& walk, const Dirkey& dirkey) {
  SyncPtr sync;
  bool isNew = false;
  {
    const Lock lock(mutex_);
    if (walk_ != walk) return;
    SyncPtr& place = syncs_[dirkey];
    isNew = !place;
    // One that runs already may have asked before the change: the directory stays due after it.
    if (isNew) {
      // Taken out first: a page that names it from now on makes it due again.
      due_.erase(dirkey);
      place = std::make_shared<Sync>(
          Sync{.login = walk->login, .dirkey = dirkey, .startedByWalk = true});
    }
    sync = place;
    sync->walkGoesOn = [this, walk, sync = std::weak_ptr(place)](int code) {
      leave(walk, sync.lock(), code);
    };
  }
  if (isNew) loadFromCache(sync);
}

void xpCloudDirBiz::leave(const WalkPtr& walk, const SyncPtr& sync, int code) {
  const Dirkey& dirkey = sync->dirkey;
  Entries known;
  std::optional<Dirkey> next;
  {
    const Lock lock(mutex_);
    if (walk_ != walk) return;
    known = memory_.of(dirkey);
    if (!due_.empty()) next = *due_.begin();
    if (!next) walk_.reset();
    if (code == 0) {
      // A directory that failed stays due in the cache, for the next walk.
      if (!due_.contains(dirkey))
        cloud::fileCache().deleteCloudDirkeyList(walk->login, dirkey, sync->version);
      // The cache holds it now. But whoever has it on the screen goes on with what memory holds.
      if (!sync->listed && !syncs_.contains(dirkey)) memory_.drop(dirkey);
    }
  }
  if (code == 0) {
    Logger() << walking << "erase_dirkey:" << dirkey << std::endl;
  }
  if (code == 0 || !next) {
    logCounts(walking, dirkey, xpZelvarDataFrom::memory, known);
    walk->block(dirkey, known.dirs, known.files, !next, xpZelvarDataFrom::network, 0);
  }
  if (next) visit(walk, *next);
}

// From the cache.

void xpCloudDirBiz::fetchDir(const Dirkey& dirkey, DirBlock block) {
  cloud::fileCache().fetchCloudDir(cloud::currentLogin(), dirkey, std::move(block));
}

void xpCloudDirBiz::searchDirFromDB(const std::string& keyword, uint32_t limit,
                                    xpCloudFileDBService::DirsBlock block) {
  cloud::fileCache().searchDir(cloud::currentLogin(), keyword, limit, std::move(block));
}
