#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "sdk/cloud/cache/xpCloudFileDBService.h"
#include "sdk/cloud/files/DirMemory.h"

namespace zelvar {
class PictureDetailItem;
}

/// The user's directory tree as this phone sees it: in memory, in the cache, and on the service.
/// Part of xpZelvarSDK, one for the program. Any thread. No lock is held while it calls back, and a
/// callback may call it again.
class xpCloudDirBiz {
 public:
  using Dirkey = cloud::Dirkey;
  /// The lists are null with a failure.
  using ListingBlock = std::function<void(cloud::DirList dirs, cloud::FileList files, bool finished,
                                          xpZelvarDataFrom source, int code)>;
  using WalkBlock = std::function<void(Dirkey dirkey, cloud::DirList dirs, cloud::FileList files,
                                       bool finished, xpZelvarDataFrom source, int code)>;
  using DirBlock = std::function<void(cloud::DirPtr dir, int code)>;
  using ResultBlock = std::function<void(int code)>;

  /// Lists a directory: at once from memory, then from the cache when memory holds nothing, then
  /// after each page of changes from the service, and a last time, marked as finished. Callers that
  /// ask for a directory while it is being synced join in, and what they may have missed follows as
  /// news.
  void fetchDirFileList(const Dirkey& dirkey, ListingBlock block);
  /// Brings the whole tree up to date, one directory after the other, and reports each. One walk at
  /// a time; another is refused with -1.
  void fetchDirFileListRecursively(const Dirkey& dirkey, WalkBlock block);

  /// From the cache alone.
  void fetchDir(const Dirkey& dirkey, DirBlock block);
  void searchDirFromDB(const std::string& keyword, uint32_t limit,
                       xpCloudFileDBService::DirsBlock block);

  /// The new directory is listed with the next sync of its parent.
  void createDir(const Dirkey& parent, const std::string& name, DirBlock block);
  void deleteDirFile(const cloud::DirList& dirs, const cloud::FileList& files, ResultBlock block);
  void moveDirFile(const cloud::DirList& dirs, const cloud::FileList& files, const Dirkey& source,
                   const Dirkey& destination, ResultBlock block);
  /// Gives the old item the name of the new one.
  void modifyDir(const cloud::DirPtr& from, const cloud::DirPtr& to, ResultBlock block);
  void modifyFile(const cloud::FilePtr& from, const cloud::FilePtr& to, ResultBlock block);
  void starFile(const cloud::FileList& files, bool star, ResultBlock block);

  void fetchStarInfo(const cloud::FileList& files, xpCloudFileDBService::FilesBlock block);
  void fetchEXIFInfo(
      const cloud::FileList& files,
      std::function<void(cloud::ListOf<zelvar::PictureDetailItem> details, int code)> block);

  /// At logout: forgets all lists; waiting callers are never called.
  void reset();

 private:
  class Sync;
  struct Walk;
  using SyncPtr = std::shared_ptr<Sync>;
  using WalkPtr = std::shared_ptr<Walk>;
  using Lock = std::lock_guard<std::mutex>;

  // All state belongs to one login; the first call of the next one finds it empty. False for a
  // login that has ended.
  bool enter(const cloud::Login& login);
  void clear();

  // The walk: what is due, then directory after directory.
  void refreshDue(const WalkPtr& walk);
  void requestChangedDirs(const WalkPtr& walk, const std::string& version);
  void visit(const WalkPtr& walk, const Dirkey& dirkey);
  void leave(const WalkPtr& walk, const SyncPtr& sync, int code);

  mutable std::mutex mutex_;
  cloud::Login login_;
  uint64_t epoch_ = 0;  // grows when the state is dropped
  cloud::DirMemory memory_;
  std::map<Dirkey, SyncPtr> syncs_;
  cloud::DirkeySet due_;
  WalkPtr walk_;
  uint64_t ownChanges_ = 0;  // deletions and moves so far
};
