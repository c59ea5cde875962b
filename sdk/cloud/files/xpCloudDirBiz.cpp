#include "sdk/cloud/files/xpCloudDirBiz.h"

#include <optional>
#include <utility>

#include "base/Process.h"
#include "sdk/cloud/files/DirSync.h"
#include "sdk/cloud/net/Logger.h"
#include "sdk/cloud/protocol/directory.pb.h"

namespace {

using cloud::Dirkey;
using cloud::Entries;
using cloud::Logger;

constexpr cloud::Command<zelvar::DiskDirChangedTimeStampGetMsgReq,
                         zelvar::DiskDirChangedTimeStampGetMsgRsp>
    kListChangedDirs{"disk_get", 2223};

}  // namespace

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

void xpCloudDirBiz::fetchDirFileList(const Dirkey& dirkey, ListingBlock block) {
  const cloud::Login login = cloud::currentLogin();
  Entries known = cloud::DirMemory::nothing();
  {
    const Lock lock(mutex_);
    if (enter(login)) known = memory_.of(dirkey);
  }
  Sync::logCounts(Sync::kListing, dirkey, xpZelvarDataFrom::memory, known);
  block(known.dirs, known.files, false, xpZelvarDataFrom::memory, 0);

  // Only now: a sync that runs may deliver from another thread, and what memory holds comes first.
  SyncPtr started;
  bool signedOut = false;
  {
    const Lock lock(mutex_);
    signedOut = !enter(login);
    if (!signedOut) {
      SyncPtr& sync = syncs_[dirkey];
      if (!sync) started = sync = std::make_shared<Sync>(*this, login, dirkey, false);
      sync->waiting.push_back(block);
      sync->listed = sync->isAskedAnew = true;
    }
  }
  if (signedOut) {
    return block(nullptr, nullptr, true, xpZelvarDataFrom::database, cloud::notSignedIn);
  }
  if (started) started->loadFromCache();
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
      place = std::make_shared<Sync>(*this, walk->login, dirkey, true);
    }
    sync = place;
    sync->walkGoesOn = [this, walk, sync = std::weak_ptr(place)](int code) {
      leave(walk, sync.lock(), code);
    };
  }
  if (isNew) sync->loadFromCache();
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
    Logger() << Sync::kWalking << "erase_dirkey:" << dirkey << std::endl;
  }
  if (code == 0 || !next) {
    Sync::logCounts(Sync::kWalking, dirkey, xpZelvarDataFrom::memory, known);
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
