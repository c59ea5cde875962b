#pragma once

#include <map>
#include <mutex>
#include <set>
#include <vector>

#include "sdk/cloud/facade/FileSet.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/net/Items.h"
#include "sdk/cloud/net/PerLogin.h"

/// The facade's own memory of the lists that screens come back to: the files of each category, the
/// recent activity and the items of its entries. It answers at once with the models that it has,
/// asks the core for the rest, and hands out the whole list after each delivery. The methods are
/// those of ZelvarSDK. Any thread; no lock is held while a block or the core runs.
class ZelvarSDKBiz {
 public:
  using FilesBlock = ZelvarSDK::PageBlock<ZelvarFileList>;

  /// Running requests go on with the lists that they began with, which no new caller sees.
  void reset() { lists_.reset(); }

  void fetchFileList(bool refresh, int fileType, FilesBlock block);
  void fetchFileListRecursively(int fileType, FilesBlock block);
  /// From every category.
  void deleteFile(const ZelvarFileList& files);

  /// The models of a directory's lists, which may be null. As long as it is the one that was listed
  /// last and has not changed, they are the same.
  std::pair<ZelvarDirList, ZelvarFileList> listing(const cloud::DirList& dirs,
                                                   const cloud::FileList& files);

  void fetchFeedList(bool refresh, ZelvarSDK::PageBlock<ZelvarFeedList> block);
  void fetchFeedDetail(const QString& feedID, bool refresh,
                       ZelvarSDK::PageBlock<ZelvarItemList> block);
  /// These two only forget, once the service has agreed, and answer at once.
  void deleteFeedList(const QStringList& feedIDs, const ZelvarSDK::Block<ZelvarFeedList>& block);
  void deleteItemInFeed(const QString& feedID, const ZelvarFileList& files,
                        const ZelvarDirList& dirs,
                        const ZelvarSDK::Block<ZelvarFeedList, ZelvarItemList>& block);

 private:
  /// All that belongs to one sign-in. Each method locks; those that add return the whole list.
  struct Lists {
    /// Whoever lets them go last, often the main thread, doesn't wait until 100,000 files are
    /// freed.
    ~Lists();
    ZelvarFileList category(int fileType);
    /// `deletedBefore` is how many files had been deleted when the request began.
    template <class Items>
    ZelvarFileList merge(int fileType, const Items& added, const Items& removed,
                         ZelvarDataFrom source, qsizetype deletedBefore);
    qsizetype deletedCount();
    void keepOnly(int fileType, const std::vector<std::string>& ids);
    /// How many of the held files need not be read from the cache again. Other lists take rows out
    /// of the cache, so counting on from a part of a category would pass over files.
    uint32_t certain(int fileType);
    /// True for the first, who starts the request.
    bool join(int fileType, FilesBlock block);
    void markWhole(int fileType);
    std::vector<FilesBlock> waitersOf(int fileType, bool ended);
    /// Overlapping requests may bring the same page; what is held is not added again.
    ZelvarFeedList addFeeds(const ZelvarFeedList& page, bool replace);
    std::shared_ptr<ZelvarItemList> entryOf(const QString& feedID);
    ZelvarItemList addItems(ZelvarItemList& entry, const ZelvarItemList& page, bool replace);

    struct Listing {
      cloud::DirList dirs;
      cloud::FileList files;
      std::pair<ZelvarDirList, ZelvarFileList> models;
    };

    std::mutex mutex;
    Listing lastListing;
    std::map<int, facade::FileSet> files;
    std::set<int> whole;  // categories that have been loaded to their end
    std::map<int, std::vector<FilesBlock>> waiters;
    /// By this phone, in order. A read of the cache that began before may still show them.
    ZelvarFileList deleted;
    ZelvarFeedList feeds;
    QHash<QString, std::shared_ptr<ZelvarItemList>> feedItems;
  };

  std::shared_ptr<Lists> lists();

  cloud::PerLogin<std::shared_ptr<Lists>> lists_;
};
