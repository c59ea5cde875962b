#pragma once

#include <functional>
#include <set>
#include <string>

#include "base/Process.h"
#include "sdk/cloud/cache/CacheTables.h"
#include "sdk/cloud/cache/CacheWorker.h"
#include "sdk/cloud/cache/VersionStep.h"
#include "sdk/cloud/net/ListChanges.h"
#include "sdk/cloud/net/xpCloudDirNetService.h"
#include "sdk/cloud/net/xpCloudFileNetService.h"

namespace zelvar {
class DiskPicGroupIDMoveMsgRsp;
class NoteItem;
class PageGetRecentFeedDetailMsgRsp;
class PageGetRecentFeedListMsgRsp;
class RecentFeedDetail;
class RecentFeedItem;
}  // namespace zelvar

namespace cloud {

/// Rows that one page of a category holds, and that a batch of a whole category holds at most.
inline constexpr int xpDBServicePageSize = 100;
inline constexpr int xpDBServiceMaxSize = 100'000;

/// How the files of a category arrive: to add or replace, to remove (either may be null); whether
/// there are more to ask for; whether this call is the last; where they come from; the result.
using CategoryBlock = std::function<void(FileList added, FileList removed, bool more, bool finished,
                                         xpZelvarDataFrom source, int code)>;
/// Told which files are left in a category: whatever else the caller keeps of it is gone.
using KeepBlock = std::function<void(const std::vector<std::string>& fileIds)>;
using DirkeySet = std::set<Dirkey>;

using NoteList = ListOf<zelvar::NoteItem>;
using FeedList = ListOf<zelvar::RecentFeedItem>;

struct Entries {
  DirList dirs;
  FileList files;
};

/// How far the cache has a list of the service, be it a directory or a category.
struct ListState {
  /// The service's own text; empty before the first response.
  std::string version;
  /// For categories: the list was complete once, and still is unless it is being loaded anew.
  bool finished = false;
  /// Its first load has not come to the end. That names what there is, never what is gone. So at
  /// the end, entries that nobody has named since its first page are gone.
  bool isLoading = false;

  bool isComplete() const { return finished && !isLoading; }
  bool isLoadedAnew() const { return finished && isLoading; }
};

}  // namespace cloud

/// What the phone remembers of a user's directories and files. Every call queues one task for the
/// cache's worker and returns at once, so a read sees all that was written before it. Reads call
/// back on the worker; see CacheWorker for their codes.
class xpCloudFileDBService {
 public:
  using Login = cloud::Login;
  using Dirkey = cloud::Dirkey;
  using DirsBlock = std::function<void(cloud::DirList dirs, int code)>;
  using FilesBlock = std::function<void(cloud::FileList files, int code)>;
  using NotesBlock = std::function<void(cloud::NoteList notes, int code)>;

  xpCloudFileDBService();

  void markVersions(const Login& login);  // see cloud::LostVersions

  // Directories.

  void fetchCloudDirFileList(const Login& login, const Dirkey& dirkey,
                             std::function<void(cloud::Entries entries, int code)> callback);
  void fetchCloudDirVersion(const Login& login, const Dirkey& dirkey,
                            std::function<void(cloud::ListState state, int code)> callback);
  /// Stores a page of changes with its version, and the directories that it names as due for a
  /// sync; but only behind the page that it follows, whose version is `since`. So whatever is
  /// cached came with a version that is no younger, and the service will tell when it changes or
  /// goes.
  void updateCloudDirFileList(const Login& login, const Dirkey& dirkey, const cloud::DirPage& page,
                              const std::string& since);
  /// After the last page of a first load: takes out what is gone, and hands it back.
  void finishCloudDirLoad(const Login& login, const Dirkey& dirkey, const std::string& version,
                          std::function<void(cloud::Entries gone, int code)> callback);
  /// The service has no such directory any more: forgets its entries, and notes its sub-folders as
  /// due for a sync, as they may have been moved out before.
  void forgetCloudDir(const Login& login, const Dirkey& dirkey);
  void fetchCloudDir(const Login& login, const Dirkey& dirkey,
                     std::function<void(cloud::DirPtr dir, int code)> callback);
  /// Those whose name contains the keyword.
  void searchDir(const Login& login, const std::string& keyword, uint32_t limit,
                 DirsBlock callback);

  // Directories that are due for a sync. One whose parent is not cached always is: no list would
  // tell that it is gone.

  void fetchCloudDirkeyList(const Login& login,
                            std::function<void(cloud::DirkeySet dirkeys, int code)> callback);
  /// With the version of the list of changes that named them, under its number.
  void insertCloudDirkeyList(const Login& login, const cloud::DirkeySet& dirkeys, int listNumber,
                             const std::string& version);
  /// If the cache holds the directory as of that version. It doesn't when a page could not be
  /// stored, or when the directory has to be loaded once more.
  void deleteCloudDirkeyList(const Login& login, const Dirkey& dirkey, const std::string& version);

  // What the user did, once the service has agreed.

  void deleteCloudDirFileList(const Login& login, const cloud::Entries& entries);
  void moveCloudDirFileList(const Login& login, const Dirkey& source, const Dirkey& destination,
                            const cloud::Entries& entries);
  /// Sets the fields that the files carry, in the rows that there are. `before` are the same files
  /// with their directories, where `files` do not name these.
  void updateCloudFileList(const Login& login, const cloud::FileList& files,
                           const cloud::FileList& before = nullptr);

  // Categories of files; 24 joins pictures and videos. The newest file comes first.

  void fetchCloudFileList(const Login& login, int category, uint32_t offset, uint32_t count,
                          cloud::CategoryBlock callback);
  /// The whole category in batches that grow, on a thread of their own.
  void fetchCloudFileListRecursively(const Login& login, int category, uint32_t offset,
                                     cloud::CategoryBlock callback);
  void fetchCloudFileVersion(const Login& login, int category,
                             std::function<void(cloud::ListState state, int code)> callback);
  void updateCloudFileVersion(const Login& login, int category, const cloud::VersionStep& step);
  /// As for directories.
  void updateCloudFileList(const Login& login, int category, const cloud::CategoryPage& page,
                           const std::string& since, bool upward);
  /// After the last page of a request: ends a first load, and calls `keep`, if the cache holds all
  /// there is. The callback follows, with the code alone.
  void finishCloudFileLoad(const Login& login, int category, const std::string& version,
                           cloud::KeepBlock keep, std::function<void(int code)> callback);

  /// The file in that directory; with an empty id, all files of the directory.
  void fetchCloudFileList(const Login& login, const cloud::FileId& id, const Dirkey& parent,
                          FilesBlock callback);
  void searchFile(const Login& login, const std::string& keyword, uint32_t limit,
                  FilesBlock callback);

  // Groups of pictures, the newest picture first.

  void fetchGroupImage(const Login& login, int64_t groupId, FilesBlock callback);
  /// Those that the service has moved.
  void movePicToGroup(const Login& login, uint64_t groupId,
                      const zelvar::DiskPicGroupIDMoveMsgRsp& moved);

  // Recent activity: the list, and the items of one entry. Each is stored with its version, under
  // "0" and under the entry's id.

  void fetchFeedVersion(const Login& login, const std::string& key,
                        std::function<void(std::string version, bool finished, int code)> callback);
  /// At most ten entries, in the order in which they came.
  void fetchFeedList(const Login& login, uint32_t offset,
                     std::function<void(cloud::FeedList entries, bool more, int code)> callback);
  void updateFeedList(const Login& login,
                      std::shared_ptr<const zelvar::PageGetRecentFeedListMsgRsp> page,
                      const cloud::VersionStep& step);
  void deleteFeedList(const Login& login, const std::vector<std::string>& feedIds);
  void fetchFeedDetail(
      const Login& login, const std::string& feedId,
      std::function<void(std::shared_ptr<const zelvar::RecentFeedDetail> detail, int code)>
          callback);
  void updateFeedDetail(const Login& login, const std::string& feedId,
                        std::shared_ptr<const zelvar::PageGetRecentFeedDetailMsgRsp> page,
                        const cloud::VersionStep& step);
  /// Files and notes by their ids.
  void deleteFeedDetail(const Login& login, const std::string& feedId,
                        const std::vector<std::string>& ids, const std::vector<Dirkey>& dirkeys);

  // Notes.

  void fetchNoteList(const Login& login, NotesBlock callback);
  /// With the version of the list, under its number.
  void updateNoteList(const Login& login, const cloud::ListChanges<zelvar::NoteItem>& changes,
                      int listNumber, const cloud::VersionStep& step);
  /// Without a version: the sync that tells of these changes is still to come.
  void updateNotes(const Login& login, const cloud::ListChanges<zelvar::NoteItem>& changes);
  /// Those whose title contains the keyword.
  void searchNote(const Login& login, const std::string& keyword, uint32_t limit,
                  NotesBlock callback);

 private:
  /// Begins the names of its tasks.
  static inline const std::string kService = "xpCloudFileDBService::";

  static void createFeedsAndNotes(base::Database& database);
  /// Of a list whose finish flag nobody reads.
  static std::string storedVersion(base::Database& database, int listNumber);
  static void storeVersion(base::Database& database, int listNumber, const std::string& version);
  void storePage(base::Database& database, const Dirkey& dirkey, const cloud::DirPage& page,
                 const std::string& since);
  /// All files that `select` asks for, in batches that grow, on a thread of their own.
  template <class Select>
  void readInBulk(const Login& login, const std::string& operation, Select select,
                  cloud::CategoryBlock callback);

  cloud::CacheTables tables_;
  cloud::CacheWorker worker_;
  const base::ExecutorPtr bulkReader_;
};

namespace cloud {

/// The one that all requests share.
inline xpCloudFileDBService& fileCache() {
  return *base::shared<xpCloudFileDBService>();
}

}  // namespace cloud
