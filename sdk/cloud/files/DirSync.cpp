#include "sdk/cloud/files/DirSync.h"

#include <optional>

#include "sdk/cloud/net/Logger.h"

namespace {

using cloud::Entries;
using cloud::Logger;

/// What the service says of a directory that is not there.
constexpr int kDirectoryMissing = 1019;

}  // namespace

void xpCloudDirBiz::Sync::logCounts(const char* name, const Dirkey& dirkey, xpZelvarDataFrom source,
                                    const Entries& entries) {
  const char* const place = source == xpZelvarDataFrom::database ? ",database" : ",memory";
  Logger() << name << "dirkey:" << dirkey << place << "_dir_list_count:" << entries.dirs->size()
           << place << "_file_list_count:" << entries.files->size() << std::endl;
}

bool xpCloudDirBiz::Sync::runs() const {
  const auto found = tree_.syncs_.find(dirkey);
  return found != tree_.syncs_.end() && found->second.get() == this;
}

void xpCloudDirBiz::Sync::loadFromCache() {
  std::optional<uint64_t> ownChanges;
  {
    const Lock lock(tree_.mutex_);
    const Entries known = tree_.memory_.of(dirkey);
    if (known.dirs->empty() && known.files->empty()) ownChanges = tree_.ownChanges_;
  }
  if (!ownChanges) return start();

  const auto use = [=, this, self = shared_from_this()](const Entries& entries, int code) {
    if (code != 0) return start();
    bool outdated = false;
    {
      const Lock lock(tree_.mutex_);
      if (!runs()) return;
      // Something was deleted or moved after the rows were read.
      outdated = *ownChanges != tree_.ownChanges_;
      if (!outdated) tree_.memory_.set(dirkey, entries);
    }
    if (outdated) return loadFromCache();
    deliver(xpZelvarDataFrom::database);
    start();
  };
  cloud::fileCache().fetchCloudDirFileList(login_, dirkey, use);
}

void xpCloudDirBiz::Sync::begin(bool anew) {
  Logger() << logName() << "dirkey:" << dirkey << std::endl;
  const auto use = [=, this, self = shared_from_this()](const cloud::ListState& state, int code) {
    if (code != 0) {
      Logger() << logName() << "dirkey:" << dirkey << ",errorcode:" << code << std::endl;
      return finish(xpZelvarDataFrom::database, code);
    }
    {
      const Lock lock(tree_.mutex_);
      if (!runs()) return;
      // Changes since a version are of use only to who knows the rest, and the end of a load that
      // was cut off only to who knows what it has named.
      const bool goesOn = !anew && !state.version.empty() && tree_.memory_.holds(dirkey) &&
                          (!state.isLoading || tree_.memory_.hasLoadedTo(dirkey, state.version));
      if (!goesOn) tree_.memory_.beginLoad(dirkey);
      isLoad_ = state.isLoading || !goesOn;
      version = goesOn ? state.version : "";
    }
    follow({.version = version, .upward = !version.empty()}, Goal::all);
  };
  cloud::fileCache().fetchCloudDirVersion(login_, dirkey, use);
}

void xpCloudDirBiz::Sync::request(const cloud::ListPlace& place) {
  {
    const Lock lock(tree_.mutex_);
    isAskedAnew = false;
  }
  Logger() << logName() << "dirkey:" << dirkey << ",upward:" << place.upward
           << ",finished:" << false << ",local_version:" << place.version << std::endl;
  xpCloudDirNetService::sendRecv(login_, dirkey, place.version, place.upward, receiver());
}

cloud::PageEnd xpCloudDirBiz::Sync::endOf(const cloud::DirPage& page) const {
  return {.version = page.version, .finished = page.finished, .hasEntries = page.hasEntries()};
}

bool xpCloudDirBiz::Sync::use(const std::shared_ptr<const cloud::DirPage>& page, const Step& step) {
  {
    const Lock lock(tree_.mutex_);
    if (!runs()) return false;
    cloud::fileCache().updateCloudDirFileList(login_, dirkey, *page, step.from.version);
    tree_.memory_.apply(dirkey, *page, step.from.upward);
    for (const auto& dirs : {page->dirsAdded, page->dirsDeleted}) {
      for (const auto& dir : *dirs) tree_.due_.insert(cloud::keyOf(*dir));
    }
  }
  // Each delivery costs as much as the list is long, so a long load makes fewer and fewer.
  added_ += page->dirsAdded->size() + page->filesAdded->size();
  if (page->hasEntries() && added_ >= shown_) deliver(xpZelvarDataFrom::network);

  Logger line;
  line << logName() << "dirkey:" << dirkey << ",next_upward:" << step.next.upward
       << ",next_finished:" << step.isLast;
  if (startedByWalk_) line << ",server_finish" << page->finished;
  line << ",server_version:" << page->version << std::endl;
  version = page->version;
  if (step.isLast) isLoad_ ? finishLoad() : finish(xpZelvarDataFrom::network, 0);
  return true;
}

void xpCloudDirBiz::Sync::finishLoad() {
  const auto takeOut = [this, self = shared_from_this()](const Entries& gone, int) {
    {
      const Lock lock(tree_.mutex_);
      if (runs()) {
        tree_.memory_.remove(gone);
        for (const auto& dir : *gone.dirs) tree_.due_.insert(cloud::keyOf(*dir));
      }
    }
    finish(xpZelvarDataFrom::network, 0);
  };
  cloud::fileCache().finishCloudDirLoad(login_, dirkey, version, takeOut);
}

void xpCloudDirBiz::Sync::fail(int code) {
  if (startedByWalk_) {
    Logger() << logName() << "dirkey:" << dirkey << ",errorcode:" << code << std::endl;
  }
  if (code == kDirectoryMissing) forget();
  finish(xpZelvarDataFrom::network, code);
}

/// A deleted directory is still named by its parent's changes. Without this its files would stay in
/// searches and categories.
void xpCloudDirBiz::Sync::forget() {
  const Lock lock(tree_.mutex_);
  if (!runs()) return;
  cloud::fileCache().forgetCloudDir(login_, dirkey);
  const Entries entries = tree_.memory_.of(dirkey);
  for (const auto& dir : *entries.dirs) tree_.due_.insert(cloud::keyOf(*dir));
  tree_.memory_.drop(dirkey);
  if (!tree_.due_.contains(dirkey)) cloud::fileCache().deleteCloudDirkeyList(login_, dirkey, "");
}

void xpCloudDirBiz::Sync::deliver(xpZelvarDataFrom source) {
  std::vector<ListingBlock> blocks;
  Entries known;
  uint64_t epoch = 0;
  {
    const Lock lock(tree_.mutex_);
    if (!runs()) return;
    blocks = waiting;
    known = tree_.memory_.of(dirkey);
    epoch = tree_.epoch_;
  }
  shown_ = source == xpZelvarDataFrom::network ? known.dirs->size() + known.files->size() : 0;
  added_ = 0;
  call(blocks, known, epoch, false, source, 0);
}

void xpCloudDirBiz::Sync::finish(xpZelvarDataFrom source, int code) {
  if (code != 0 && added_ > 0) deliver(source);  // what has come before it
  const SyncPtr self = std::static_pointer_cast<Sync>(shared_from_this());
  Entries known;
  uint64_t epoch = 0;
  bool goesOn = false;
  {
    const Lock lock(tree_.mutex_);
    if (!runs()) return;
    tree_.syncs_.erase(dirkey);
    goesOn = code == 0 && isAskedAnew;
    if (code == 0) {
      tree_.memory_.endLoad(dirkey);
      known = tree_.memory_.of(dirkey);
    }
    epoch = tree_.epoch_;
  }
  // Nobody can join any more, so the sync is this chain's alone.
  call(waiting, known, epoch, true, source, code);
  if (walkGoesOn) walkGoesOn(code);
  // The last response may be from before the change that a later caller has heard of. What comes
  // now is told as any news.
  if (goesOn && login_.isCurrent()) tree_.fetchDirFileList(dirkey, [](const auto&...) {});
}

void xpCloudDirBiz::Sync::call(const std::vector<ListingBlock>& blocks, const Entries& entries,
                               uint64_t epoch, bool finished, xpZelvarDataFrom source,
                               int code) const {
  if (blocks.empty()) return;
  if (code == 0) logCounts(kListing, dirkey, source, entries);
  for (const ListingBlock& block : blocks) {
    {
      const Lock lock(tree_.mutex_);
      if (epoch != tree_.epoch_) return;  // one of them has signed out
    }
    block(entries.dirs, entries.files, finished, source, code);
  }
}
