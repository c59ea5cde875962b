#pragma once

#include <string>
#include <vector>

#include "sdk/cloud/cache/ListSync.h"
#include "sdk/cloud/files/xpCloudDirBiz.h"

/// A directory that is being brought up to date for all who wait for it: from the cache, when
/// memory holds nothing, and then from the service.
class xpCloudDirBiz::Sync final : public cloud::ListSync<cloud::DirPage> {
 public:
  Sync(xpCloudDirBiz& tree, const cloud::Login& login, const Dirkey& dirkey, bool startedByWalk)
      : dirkey(dirkey), tree_(tree), login_(login), startedByWalk_(startedByWalk) {}

  void loadFromCache();

  // Begin the lines of the log.
  static constexpr const char* kListing = "xpCloudDirBiz::fetchDirFileList - ";
  static constexpr const char* kWalking = "xpCloudDirBiz::fetchDirFileListRecursively - ";
  static void logCounts(const char* name, const Dirkey& dirkey, xpZelvarDataFrom source,
                        const cloud::Entries& entries);

  const Dirkey dirkey;
  std::string version;  // at the end

  // Guarded by the tree's mutex.
  std::vector<ListingBlock> waiting;
  bool listed = false;       // for a caller, not only for the walk
  bool isAskedAnew = false;  // since the last request
  ResultBlock walkGoesOn;

 private:
  void begin(bool anew) override;
  void request(const cloud::ListPlace& place) override;
  cloud::PageEnd endOf(const cloud::DirPage& page) const override;
  bool use(const std::shared_ptr<const cloud::DirPage>& page, const Step& step) override;
  void fail(int code) override;

  /// False once the tree was reset. Call with its mutex held.
  bool runs() const;
  void forget();
  void finishLoad();
  void deliver(xpZelvarDataFrom source);
  void finish(xpZelvarDataFrom source, int code);
  void call(const std::vector<ListingBlock>& blocks, const cloud::Entries& entries, uint64_t epoch,
            bool finished, xpZelvarDataFrom source, int code) const;
  const char* logName() const { return startedByWalk_ ? kWalking : kListing; }

  xpCloudDirBiz& tree_;
  const cloud::Login login_;
  const bool startedByWalk_;

  bool isLoad_ = false;  // from the beginning, else only of what has changed
  size_t shown_ = 0;     // entries at the last delivery
  size_t added_ = 0;     // since then
};
