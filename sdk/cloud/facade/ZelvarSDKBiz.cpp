#include "sdk/cloud/facade/ZelvarSDKBiz.h"

#include <algorithm>

#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/requests/Adapters.h"

using namespace facade;

namespace {

/// Returns how many the caller holds now.
template <class List>
uint32_t deliverFromMemory(const List& list, const ZelvarSDK::PageBlock<List>& block) {
  if (!list.isEmpty() && block) block(list, true, false, ZelvarDataFrom::memory, {});
  return static_cast<uint32_t>(list.size());
}

template <class List>
void deliverPage(const ZelvarSDK::PageBlock<List>& block, const List& list, bool more,
                 bool finished, xpZelvarDataFrom source, int code) {
  if (block) block(list, more || code != 0, finished || code != 0, sourceOf(source), errorOf(code));
}

template <class List, class IdOf>
const List& appendNew(List& list, const List& page, IdOf idOf) {
  if (page.isEmpty()) return list;
  QSet<QString> held;
  for (const auto& each : std::as_const(list)) held << idOf(each);
  for (const auto& each : page) {
    if (!held.contains(idOf(each))) list << each;
  }
  return list;
}

QString idOf(const ZelvarItemPtr& item) {
  if (const auto* dir = dynamic_cast<const ZelvarDir*>(item.get())) return dir->dirkey().toHex();
  return static_cast<const ZelvarFile&>(*item).fid();
}

ZelvarItemList itemsIn(const zelvar::RecentFeedDetail& message) {
  const ZelvarFeedDetailPtr detail = detailWithFeedDetail(message);
  ZelvarItemList items;
  std::ranges::copy(detail->dirList(), std::back_inserter(items));
  std::ranges::copy(detail->fileList(), std::back_inserter(items));
  std::ranges::copy(detail->noteList(), std::back_inserter(items));
  return items;
}

/// Takes the files, notes and directories that have left a feed entry out of its lists.
class FeedRemoval {
 public:
  FeedRemoval(const ZelvarFileList& files, const ZelvarDirList& dirs) {
    std::ranges::copy(files, std::back_inserter(gone_));
    std::ranges::copy(dirs, std::back_inserter(gone_));
  }

  template <class List>
  List without(List items) const {
    items.removeIf([this](const auto& item) { return holds(gone_, *item); });
    return items;
  }

  /// An entry shows only the first few of its items, so its totals go down by what is known to
  /// have been in it.
  void shrink(ZelvarFeed& feed, const ZelvarItemList& loaded) const {
    const ZelvarFeedDetailPtr preview = feed.feedDetail();
    feed.setFileTotalNum(rest(feed.fileTotalNum(), preview->fileList(), loaded));
    feed.setDirTotalNum(rest(feed.dirTotalNum(), preview->dirList(), loaded));
    feed.setNoteTotalNum(rest(feed.noteTotalNum(), preview->noteList(), loaded));
    preview->setFileList(without(preview->fileList()));
    preview->setDirList(without(preview->dirList()));
    preview->setNoteList(without(preview->noteList()));
  }

 private:
  template <class List>
  static bool holds(const List& items, const ZelvarItem& item) {
    return std::ranges::any_of(items, [&](const auto& each) { return each->isEqual(item); });
  }

  template <class Kind>
  uint32_t rest(uint32_t total, const QList<std::shared_ptr<Kind>>& preview,
                const ZelvarItemList& loaded) const {
    const int64_t removed = std::ranges::count_if(gone_, [&](const ZelvarItemPtr& item) {
      const ZelvarItem& gone = *item;
      return holds(preview, gone) || (typeid(gone) == typeid(Kind) && holds(loaded, gone));
    });
    return static_cast<uint32_t>(std::max<int64_t>(total - removed, without(preview).size()));
  }

  ZelvarItemList gone_;
};

}  // namespace

ZelvarFileList ZelvarSDKBiz::Lists::category(int fileType) {
  const std::lock_guard lock(mutex);
  return files[fileType].files();
}

template <class Items>
ZelvarFileList ZelvarSDKBiz::Lists::merge(int fileType, const Items& added, const Items& removed,
                                          ZelvarDataFrom source, qsizetype deletedBefore) {
  ZelvarFileList newFiles = filesOf(added);
  const ZelvarFileList goneFiles = filesOf(removed);
  const std::lock_guard lock(mutex);
  FileSet& set = files[fileType];
  set.remove(goneFiles);
  set.insert(std::move(newFiles));
  if (source == ZelvarDataFrom::database) set.remove(deleted.mid(deletedBefore));
  return set.files();
}

qsizetype ZelvarSDKBiz::Lists::deletedCount() {
  const std::lock_guard lock(mutex);
  return deleted.size();
}

void ZelvarSDKBiz::Lists::keepOnly(int fileType, const std::vector<std::string>& ids) {
  const std::lock_guard lock(mutex);
  files[fileType].keepOnly(ids);
}

uint32_t ZelvarSDKBiz::Lists::certain(int fileType) {
  const std::lock_guard lock(mutex);
  return whole.contains(fileType) ? static_cast<uint32_t>(files[fileType].files().size()) : 0;
}

void ZelvarSDKBiz::Lists::markWhole(int fileType) {
  const std::lock_guard lock(mutex);
  whole.insert(fileType);
}

bool ZelvarSDKBiz::Lists::join(int fileType, FilesBlock block) {
  const std::lock_guard lock(mutex);
  waiters[fileType].push_back(std::move(block));
  return waiters[fileType].size() == 1;
}

std::vector<ZelvarSDKBiz::FilesBlock> ZelvarSDKBiz::Lists::waitersOf(int fileType, bool ended) {
  const std::lock_guard lock(mutex);
  return ended ? std::exchange(waiters[fileType], {}) : waiters[fileType];
}

ZelvarFeedList ZelvarSDKBiz::Lists::addFeeds(const ZelvarFeedList& page, bool replace) {
  const std::lock_guard lock(mutex);
  if (replace) {
    feeds.clear();
    feedItems.clear();
  }
  return appendNew(feeds, page, [](const ZelvarFeedPtr& feed) { return feed->feedID(); });
}

std::shared_ptr<ZelvarItemList> ZelvarSDKBiz::Lists::entryOf(const QString& feedID) {
  const std::lock_guard lock(mutex);
  std::shared_ptr<ZelvarItemList>& entry = feedItems[feedID];
  if (!entry) entry = std::make_shared<ZelvarItemList>();
  return entry;
}

ZelvarItemList ZelvarSDKBiz::Lists::addItems(ZelvarItemList& entry, const ZelvarItemList& page,
                                             bool replace) {
  const std::lock_guard lock(mutex);
  if (replace) entry.clear();
  return appendNew(entry, page, idOf);
}

ZelvarSDKBiz::Lists::~Lists() {
  platform::Queue::global().async([files = std::move(files)] {});
}

std::shared_ptr<ZelvarSDKBiz::Lists> ZelvarSDKBiz::lists() {
  return lists_.with(cloud::currentLogin(), [](std::shared_ptr<Lists>& lists) {
    if (!lists) lists = std::make_shared<Lists>();
    return lists;
  });
}

void ZelvarSDKBiz::fetchFileList(bool refresh, int fileType, FilesBlock block) {
  const auto lists = this->lists();
  const uint32_t held = deliverFromMemory(lists->category(fileType), block);
  const qsizetype deleted = lists->deletedCount();
  core().fetchFileList(
      fileType, refresh, {held, std::min(held, lists->certain(fileType))},
      [=](const cloud::FileList& added, const cloud::FileList& removed, bool more, bool finished,
          xpZelvarDataFrom source, int code) {
        const auto files = code == 0
                               ? lists->merge(fileType, added, removed, sourceOf(source), deleted)
                               : ZelvarFileList();
        deliverPage(block, files, more, finished, source, code);
      },
      [=](const auto& ids) { lists->keepOnly(fileType, ids); });
}

void ZelvarSDKBiz::fetchFileListRecursively(int fileType, FilesBlock block) {
  const auto lists = this->lists();
  deliverFromMemory(lists->category(fileType), block);
  if (!lists->join(fileType, std::move(block))) return;
  const qsizetype deleted = lists->deletedCount();
  const auto heard = std::make_shared<size_t>(1);  // callers at the last delivery
  core().fetchFileListRecursively(
      fileType, lists->certain(fileType),
      [=, this](const cloud::FileList& added, const cloud::FileList& removed, bool more,
                bool finished, xpZelvarDataFrom source, int code) {
        const auto files = code == 0
                               ? lists->merge(fileType, added, removed, sourceOf(source), deleted)
                               : ZelvarFileList();
        if (finished && code == 0) lists->markWhole(fileType);
        const auto waiters = lists->waitersOf(fileType, finished || code != 0);
        const bool isAskedAnew = std::exchange(*heard, waiters.size()) < waiters.size();
        for (const FilesBlock& waiter : waiters) {
          deliverPage(waiter, files, more, finished, source, code);
        }
        // As in a folder: the response may be from before what a later caller has heard of.
        if (finished && code == 0 && isAskedAnew) fetchFileListRecursively(fileType, {});
      },
      [=](const auto& ids) { lists->keepOnly(fileType, ids); });
}

void ZelvarSDKBiz::deleteFile(const ZelvarFileList& files) {
  const auto lists = this->lists();
  const std::lock_guard lock(lists->mutex);
  lists->deleted << files;
  for (auto& [fileType, set] : lists->files) set.remove(files);
}

std::pair<ZelvarDirList, ZelvarFileList> ZelvarSDKBiz::listing(const cloud::DirList& dirs,
                                                               const cloud::FileList& files) {
  const auto lists = this->lists();
  std::unique_lock lock(lists->mutex);
  // Lists are replaced, never changed.
  if (dirs && lists->lastListing.dirs == dirs && lists->lastListing.files == files) {
    return lists->lastListing.models;
  }
  lock.unlock();
  Lists::Listing fresh{dirs, files, {modelsOf(dirs, dirWithDirItem), filesOf(files)}};
  const auto models = fresh.models;
  lock.lock();
  std::swap(lists->lastListing, fresh);  // the old one goes after the lock
  lock.unlock();
  return models;
}

void ZelvarSDKBiz::fetchFeedList(bool refresh, ZelvarSDK::PageBlock<ZelvarFeedList> block) {
  const auto lists = this->lists();
  const ZelvarFeedList held = lists->addFeeds({}, false);
  if (refresh) deliverFromMemory(held, block);
  core().fetchFeedList(refresh, static_cast<uint32_t>(held.size()),
                       [=](const cloud::FeedList& page, bool unchanged, bool more, bool finished,
                           xpZelvarDataFrom source, int code) {
                         if (code != 0) return deliverPage(block, {}, true, true, source, code);
                         const ZelvarFeedList feeds = lists->addFeeds(
                             modelsOf(page, feedWithFeedItem), refresh && !unchanged);
                         deliverPage(block, feeds, more, finished, source, 0);
                       });
}

void ZelvarSDKBiz::fetchFeedDetail(const QString& feedID, bool refresh,
                                   ZelvarSDK::PageBlock<ZelvarItemList> block) {
  const auto lists = this->lists();
  const std::shared_ptr<ZelvarItemList> entry = lists->entryOf(feedID);
  const ZelvarItemList held = lists->addItems(*entry, {}, false);
  if (refresh) deliverFromMemory(held, block);
  core().fetchFeedDetail(utf8(feedID), refresh, static_cast<uint32_t>(held.size()),
                         [=](const auto& page, bool unchanged, bool more, bool finished,
                             xpZelvarDataFrom source, int code) {
                           if (code != 0) return deliverPage(block, {}, true, true, source, code);
                           const ZelvarItemList items =
                               lists->addItems(*entry, page ? itemsIn(*page) : ZelvarItemList(),
                                               refresh && !unchanged);
                           deliverPage(block, items, more, finished, source, 0);
                         });
}

void ZelvarSDKBiz::deleteFeedList(const QStringList& feedIDs,
                                  const ZelvarSDK::Block<ZelvarFeedList>& block) {
  const auto lists = this->lists();
  std::unique_lock lock(lists->mutex);
  lists->feeds.removeIf(
      [&](const ZelvarFeedPtr& feed) { return feedIDs.contains(feed->feedID()); });
  const ZelvarFeedList feeds = lists->feeds;
  lock.unlock();
  if (block) block(feeds, {});
}

void ZelvarSDKBiz::deleteItemInFeed(const QString& feedID, const ZelvarFileList& files,
                                    const ZelvarDirList& dirs,
                                    const ZelvarSDK::Block<ZelvarFeedList, ZelvarItemList>& block) {
  const FeedRemoval removal(files, dirs);
  const auto lists = this->lists();
  const std::shared_ptr<ZelvarItemList> entry = lists->entryOf(feedID);
  std::unique_lock lock(lists->mutex);
  const ZelvarFeedList feeds = lists->feeds;
  for (const ZelvarFeedPtr& feed : feeds) {
    if (feed->feedID() == feedID) removal.shrink(*feed, *entry);
  }
  const ZelvarItemList items = *entry = removal.without(*entry);
  lock.unlock();
  if (block) block(feeds, items, {});
}
