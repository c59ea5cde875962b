#include "sdk/cloud/cache/xpCloudFileDBService.h"

#include <algorithm>
#include <optional>

#include "sdk/cloud/cache/BulkRead.h"
#include "sdk/cloud/cache/Statements.h"
#include "sdk/cloud/net/Logger.h"

namespace {

using cloud::Dirkey;
using cloud::Entries;
using cloud::EntryState;
using cloud::FileId;
using cloud::pattern;
using cloud::tellChanged;
using zelvar::DirItem;
using zelvar::FileItem;

template <class Item>
void readAll(const cloud::ItemTable<Item>& table, SQLite::Statement& rows,
             std::vector<std::shared_ptr<const Item>>& items) {
  cloud::ItemPool<Item> pool;
  while (rows.executeStep()) items.push_back(table.read(rows, pool));
}

/// The entries of a directory, as they are read.
struct Found {
  std::vector<cloud::DirPtr> dirs;
  std::vector<cloud::FilePtr> files;
};

std::function<void(Found, int)> listsOf(std::function<void(Entries, int)> callback) {
  return [callback = std::move(callback)](Found found, int code) {
    callback({cloud::makeList<DirItem>(std::move(found.dirs)),
              cloud::makeList<FileItem>(std::move(found.files))},
             code);
  };
}

constexpr int kPicturesAndVideos = 24;
/// A search for more would keep others waiting for the worker.
constexpr uint32_t kFewRows = 1000;

/// The stored categories that a category joins.
std::pair<int, int> membersOf(int category) {
  return category == kPicturesAndVideos ? std::pair(2, 4) : std::pair(category, category);
}

uint32_t kindsOf(int category) {
  const auto [first, second] = membersOf(category);
  return 1U << first | 1U << second;
}

std::set<std::string> parentsOf(const Entries& entries) {
  std::set<std::string> parents;
  for (const auto& dir : *entries.dirs) parents.insert(dir->parent_dirkey());
  for (const auto& file : *entries.files) parents.insert(file->parent_dirkey());
  return parents;
}

using Prepare = cloud::BulkRead::Prepare;

/// Prepares statements for the worker itself.
Prepare on(base::Database& database) {
  return [&](const std::string& sql) -> SQLite::Statement& { return database.statement(sql); };
}

SQLite::Statement& categoryRows(const Prepare& prepare, int category, int limit, uint32_t offset) {
  const auto [first, second] = membersOf(category);
  // Two reads by index that are merged; one read with OR would sort the whole category each time.
  const std::string one = "SELECT * FROM table_file WHERE type = ?3";
  const std::string both = one + " UNION ALL SELECT * FROM table_file WHERE type = ?4";
  SQLite::Statement& rows =
      prepare((first == second ? one : both) + " ORDER BY mtime DESC LIMIT ?1 OFFSET ?2");
  rows.bind(1, limit);
  rows.bind(2, static_cast<int64_t>(offset));
  rows.bind(3, first);
  if (first != second) rows.bind(4, second);
  return rows;
}

SQLite::Statement& rowsNamed(const Prepare& prepare, const std::string& keyword, uint32_t limit) {
  SQLite::Statement& rows =
      prepare("SELECT * FROM table_file WHERE name LIKE ? ESCAPE '^' LIMIT ?");
  rows.bind(1, pattern(keyword));
  rows.bind(2, static_cast<int64_t>(limit));
  return rows;
}

std::vector<EntryState> statesOf(const Dirkey& dirkey, const cloud::DirPage& page) {
  std::vector<EntryState> states = {EntryState::existence(dirkey, true)};
  for (const auto& dir : *page.dirsAdded) {
    states.push_back(EntryState::of(*dir));
    states.push_back(EntryState::existence(cloud::keyOf(*dir), true));
  }
  for (const auto& dir : *page.dirsDeleted) states.push_back(EntryState::goneFromParent(*dir));
  for (const auto& file : *page.filesAdded) states.push_back(EntryState::of(*file));
  for (const auto& file : *page.filesDeleted) states.push_back(EntryState::goneFromParent(*file));
  return states;
}

std::vector<EntryState> statesOf(const cloud::CategoryPage& page) {
  std::vector<EntryState> states;
  for (const auto& file : *page.added) {
    states.push_back(EntryState::of(*file));
    states.push_back(EntryState::existence(cloud::parentOf(*file), true));
  }
  for (const auto& file : *page.removed) states.push_back(EntryState::goneFromEverywhere(*file));
  return states;
}

void deleteDir(base::Database& database, const DirItem& dir) {
  run(database, "DELETE FROM table_dir WHERE dirkey = ? and pdirkey = ?", cloud::keyOf(dir),
      cloud::parentOf(dir));
}
void deleteFile(base::Database& database, const FileItem& file) {
  run(database, "DELETE FROM table_file WHERE id = ? and pdirkey = ?", FileId{file.file_id()},
      cloud::parentOf(file));
}

// Both tables of versions have the same columns behind their keys, but for the finish flag.

cloud::ListState stateOf(base::Database& database, const Dirkey& dirkey) {
  SQLite::Statement& row =
      query(database, "SELECT version, load_since FROM table_dir_version WHERE dirkey = ?", dirkey);
  if (!row.executeStep()) return {};
  return {.version = row.getColumn(0).getString(), .loadSince = row.getColumn(1).getInt64()};
}

void store(base::Database& database, const Dirkey& dirkey, const cloud::ListState& state) {
  run(database, "INSERT OR REPLACE INTO table_dir_version VALUES (?, ?, ?)", dirkey, state.version,
      state.loadSince);
}

cloud::ListState stateOf(base::Database& database, int category) {
  SQLite::Statement& row = query(
      database, "SELECT version, finish_flag, load_since FROM table_file_version WHERE type = ?",
      category);
  if (!row.executeStep()) return {};
  return {.version = row.getColumn(0).getString(),
          .finished = row.getColumn(1).getInt() != 0,
          .loadSince = row.getColumn(2).getInt64()};
}

void store(base::Database& database, int category, const cloud::ListState& state) {
  run(database, "INSERT OR REPLACE INTO table_file_version VALUES (?, ?, ?, ?)", category,
      state.version, state.finished ? 1 : 0, state.loadSince);
}

/// The state to go on from. Reads only, so that a full disk keeps no folder from showing.
template <class Key>
cloud::ListState stateToFollow(base::Database& database, const Key& key) {
  cloud::ListState state = stateOf(database, key);
  state.now = cloud::CacheTables::now(database);
  return state.version.empty() ? state.fromTheBeginning() : state;
}

void storeDirkey(base::Database& database, const Dirkey& dirkey) {
  run(database, "INSERT OR IGNORE INTO table_dirkey VALUES (?)", dirkey);
}

/// The next sync loads the directory from the beginning.
void reloadDir(base::Database& database, const Dirkey& dirkey) {
  if (run(database, "UPDATE table_dir_version SET version = '', load_since = 0 WHERE dirkey = ?",
          dirkey) > 0)
    storeDirkey(database, dirkey);
}

size_t fileCount(base::Database& database, const Dirkey& dirkey) {
  SQLite::Statement& row =
      query(database, "SELECT count(*) FROM table_file WHERE pdirkey = ?", dirkey);
  return row.executeStep() ? static_cast<size_t>(row.getColumn(0).getInt64()) : 0;
}

void reloadUnlessListed(base::Database& database, const FileItem& file) {
  SQLite::Statement& row = query(database, "SELECT 1 FROM table_file WHERE id = ? AND pdirkey = ?",
                                 FileId{file.file_id()}, cloud::parentOf(file));
  if (!row.executeStep()) reloadDir(database, cloud::parentOf(file));
}

void reloadParentOf(base::Database& database, const Dirkey& dirkey) {
  SQLite::Statement& row =
      query(database, "SELECT pdirkey FROM table_dir WHERE dirkey = ?", dirkey);
  if (row.executeStep()) reloadDir(database, {row.getColumn(0).getString()});
}

void reloadListsOf(base::Database& database, const DirItem& dir) {
  reloadParentOf(database, cloud::keyOf(dir));
}

void reloadListsOf(base::Database& database, const FileItem& file) {
  SQLite::Statement& row =
      query(database, "SELECT pdirkey, type FROM table_file WHERE id = ?", FileId{file.file_id()});
  if (!row.executeStep()) return;
  reloadDir(database, {row.getColumn(0).getString()});
  const int category = row.getColumn(1).getInt();
  const auto [pictures, videos] = membersOf(kPicturesAndVideos);
  const bool isJoined = category == pictures || category == videos;
  run(database, "UPDATE table_file_version SET version = '' WHERE type IN (?, ?)", category,
      isJoined ? kPicturesAndVideos : category);
}

/// The first page fixes when a load began. The cache's clock starts again when its file is removed,
/// so the caller's time may be from an older clock.
int64_t loadSince(const cloud::ListState& known, const cloud::ListState& follows, int64_t now) {
  return follows.version.empty() ? std::min(follows.loadSince, now) : known.loadSince;
}

void logCounts(const std::string& operation, size_t deleted, size_t added) {
  cloud::Logger() << operation << " - "
                  << "deleteFileListCount:" << deleted << ",addFileListCount:" << added
                  << std::endl;
}

}  // namespace

xpCloudFileDBService::xpCloudFileDBService()
    : worker_("xpCloudFileDB",
              [this](base::Database& database) {
                tables_.create(database);
                createFeedsAndNotes(database);
              }),
      bulkReader_(base::makeExecutor("xpCloudFileDB.bulk")) {}

xpCloudFileDBService::RequestToken xpCloudFileDBService::ask() {
  const std::lock_guard lock(orderMutex_);
  return order_.ask();
}

// Directories.

void xpCloudFileDBService::fetchCloudDirFileList(const Login& login, const Dirkey& dirkey,
                                                 std::function<void(Entries, int)> callback) {
  worker_.read<Found>(
      login, kService + "fetchCloudDirFileList",
      [this, dirkey](base::Database& database, Found& found) {
        readAll(tables_.dirs, query(database, "SELECT * FROM table_dir WHERE pdirkey = ?", dirkey),
                found.dirs);
        readAll(tables_.files,
                query(database, "SELECT * FROM table_file WHERE pdirkey = ?", dirkey), found.files);
      },
      listsOf(std::move(callback)));
}

void xpCloudFileDBService::fetchCloudDirVersion(
    const Login& login, const Dirkey& dirkey, std::function<void(cloud::ListState, int)> callback) {
  worker_.readVersion<cloud::ListState>(
      login, kService + "fetchCloudDirVersion",
      [dirkey](base::Database& database, cloud::ListState& state) {
        state = stateToFollow(database, dirkey);
      },
      std::move(callback));
}

bool xpCloudFileDBService::updateCloudDirFileList(const Login& login, const RequestToken& token,
                                                  const Dirkey& dirkey, const cloud::DirPage& page,
                                                  const cloud::ListState& follows) {
  std::vector<EntryState> states = statesOf(dirkey, page);
  if (follows.version.empty()) states.push_back(EntryState::firstPageOf(dirkey));
  const std::lock_guard lock(orderMutex_);
  if (!order_.accept(token, std::move(states))) return false;
  worker_.write(login, kService + "updateCloudDirFileList", [=, this](base::Database& database) {
    storePage(database, dirkey, page, follows);
  });
  if (page.hasEntries()) tellChanged(login, {.folders = {dirkey.bytes}});
  return true;
}

void xpCloudFileDBService::storePage(base::Database& database, const Dirkey& dirkey,
                                     const cloud::DirPage& page, const cloud::ListState& follows) {
  cloud::Logger() << kService << "updateCloudDirFileList - "
                  << "deleteFileListCount:" << page.filesDeleted->size()
                  << ",addFileListCount:" << page.filesAdded->size()
                  << ",deleteDirListCount:" << page.dirsDeleted->size()
                  << ",addDirListCount:" << page.dirsAdded->size() << std::endl;
  const cloud::ListState known = stateOf(database, dirkey);
  const bool beginsAnew = follows.version.empty() && known.loadSince != 0;
  if (known.version != follows.version && !beginsAnew) return;
  const int64_t now = cloud::CacheTables::tick(database);
  for (const auto& dir : *page.dirsDeleted) deleteDir(database, *dir);
  for (const auto& dir : *page.dirsAdded) tables_.dirs.store(database, *dir, now);
  for (const auto& file : *page.filesDeleted) deleteFile(database, *file);
  for (const auto& file : *page.filesAdded) tables_.files.store(database, *file, now);
  for (const auto& dirs : {page.dirsAdded, page.dirsDeleted}) {
    for (const auto& dir : *dirs) storeDirkey(database, cloud::keyOf(*dir));
  }
  store(database, dirkey, {.version = page.version, .loadSince = loadSince(known, follows, now)});
}

void xpCloudFileDBService::finishCloudDirLoad(const Login& login, const Dirkey& dirkey,
                                              const std::string& version, size_t listedFiles,
                                              std::function<void(Entries, int)> callback) {
  worker_.read<Found>(
      login, kService + "finishCloudDirLoad",
      [=, this](base::Database& database, Found& gone) {
        cloud::ListState state = stateOf(database, dirkey);
        // A page was lost: the load goes on with the next sync.
        if (state.version != version) return;
        const std::string unnamed = " WHERE pdirkey = ? AND written < ?";
        readAll(tables_.dirs,
                query(database, "SELECT * FROM table_dir" + unnamed, dirkey, state.loadSince),
                gone.dirs);
        readAll(tables_.files,
                query(database, "SELECT * FROM table_file" + unnamed, dirkey, state.loadSince),
                gone.files);
        for (const auto& dir : gone.dirs) {
          deleteDir(database, *dir);
          storeDirkey(database, cloud::keyOf(*dir));  // its files may be gone too
        }
        for (const auto& file : gone.files) deleteFile(database, *file);
        state.loadSince = 0;
        store(database, dirkey, state);
        // A category has brought more meanwhile: files that are new, or gone since its page.
        if (fileCount(database, dirkey) > listedFiles) reloadDir(database, dirkey);
        if (!gone.dirs.empty() || !gone.files.empty()) {
          tellChanged(login, {.folders = {dirkey.bytes}});
        }
      },
      listsOf(std::move(callback)));
}

bool xpCloudFileDBService::forgetCloudDir(const Login& login, const RequestToken& token,
                                          const Dirkey& dirkey) {
  const std::lock_guard lock(orderMutex_);
  if (!order_.accept(token, {EntryState::existence(dirkey, false)})) return false;
  worker_.write(login, kService + "forgetCloudDir", [=](base::Database& database) {
    // Restored together with it, the folder would be no news there.
    reloadParentOf(database, dirkey);
    if (!stateOf(database, dirkey).version.empty()) {
      tellChanged(login, {.folders = {dirkey.bytes}});
    }
    for (const char* sql :
         {"INSERT OR IGNORE INTO table_dirkey SELECT dirkey FROM table_dir WHERE pdirkey = ?1",
          "DELETE FROM table_file WHERE pdirkey = ?1",
          "DELETE FROM table_dir WHERE pdirkey = ?1 OR dirkey = ?1",
          "DELETE FROM table_dir_version WHERE dirkey = ?1"}) {
      run(database, sql, dirkey);
    }
  });
  return true;
}

void xpCloudFileDBService::fetchCloudDir(const Login& login, const Dirkey& dirkey,
                                         std::function<void(cloud::DirPtr, int)> callback) {
  worker_.readHere<cloud::DirPtr>(
      login, kService + "fetchCloudDir",
      [this, dirkey](base::Database& database, cloud::DirPtr& dir) {
        SQLite::Statement& row =
            query(database, "SELECT * FROM table_dir WHERE dirkey = ?", dirkey);
        cloud::ItemPool<DirItem> pool;
        if (row.executeStep()) dir = tables_.dirs.read(row, pool);
      },
      std::move(callback));
}

void xpCloudFileDBService::searchDir(const Login& login, const std::string& keyword, uint32_t limit,
                                     DirsBlock callback) {
  using Found = std::vector<cloud::DirPtr>;
  worker_.read<Found>(
      login, kService + "searchDir",
      [=, this](base::Database& database, Found& found) {
        if (keyword.empty()) return;
        readAll(tables_.dirs,
                query(database, "SELECT * FROM table_dir WHERE name LIKE ? ESCAPE '^' LIMIT ?",
                      pattern(keyword), limit),
                found);
      },
      cloud::asList<DirItem>(std::move(callback)));
}

// Directories that are due for a sync.

void xpCloudFileDBService::fetchCloudDirkeyList(
    const Login& login, std::function<void(cloud::DirkeySet, int)> callback) {
  worker_.read<cloud::DirkeySet>(
      login, kService + "fetchCloudDirkeyList",
      [](base::Database& database, cloud::DirkeySet& dirkeys) {
        SQLite::Statement& rows = query(database,
                                        "SELECT dirkey FROM table_dirkey UNION SELECT dirkey FROM "
                                        "(SELECT dirkey FROM table_dir_version UNION "
                                        "SELECT pdirkey FROM table_file) "
                                        "WHERE dirkey NOT IN (SELECT dirkey FROM table_dir)");
        while (rows.executeStep()) dirkeys.insert({rows.getColumn(0).getString()});
      },
      std::move(callback));
}

void xpCloudFileDBService::insertCloudDirkeyList(const Login& login,
                                                 const cloud::DirkeySet& dirkeys, int listNumber,
                                                 const std::string& version) {
  worker_.write(login, kService + "insertCloudDirkeyList", [=](base::Database& database) {
    for (const Dirkey& dirkey : dirkeys) storeDirkey(database, dirkey);
    storeVersion(database, listNumber, version);
  });
}

void xpCloudFileDBService::deleteCloudDirkeyList(const Login& login, const Dirkey& dirkey,
                                                 const std::string& version) {
  worker_.write(login, kService + "deleteCloudDirkeyList", [=](base::Database& database) {
    if (stateOf(database, dirkey).version == version)
      run(database, "DELETE FROM table_dirkey WHERE dirkey = ?", dirkey);
  });
}

// What the user did.

template <class Item>
cloud::ListOf<Item> xpCloudFileDBService::toApply(const Login& login, const RequestToken& token,
                                                  const cloud::ListOf<Item>& items,
                                                  const cloud::ListOf<Item>& before) {
  using Verdict = cloud::ResponseOrder::Verdict;
  std::vector<std::shared_ptr<const Item>> left;
  for (size_t i = 0; i < items->size(); ++i) {
    const std::shared_ptr<const Item>& old = before->at(i);
    const Verdict verdict = order_.judge(token, EntryState::of(*old));
    if (verdict != Verdict::skip) left.push_back((*items)[i]);
    if (verdict != Verdict::applyAndReload) continue;
    worker_.write(login, kService + "reloadLists",
                  [old](base::Database& database) { reloadListsOf(database, *old); });
  }
  return left.size() == items->size() ? items : cloud::makeList<Item>(std::move(left));
}

Entries xpCloudFileDBService::deleteCloudDirFileList(const Login& login, const RequestToken& token,
                                                     const Entries& entries) {
  const std::lock_guard lock(orderMutex_);
  const Entries deleted = {toApply(login, token, entries.dirs, entries.dirs),
                           toApply(login, token, entries.files, entries.files)};
  for (const auto& dir : *deleted.dirs) order_.changed(EntryState::goneFromParent(*dir));
  for (const auto& file : *deleted.files) order_.changed(EntryState::goneFromEverywhere(*file));
  worker_.write(login, kService + "deleteCloudDirFileList", [deleted](base::Database& database) {
    for (const auto& dir : *deleted.dirs) {
      deleteDir(database, *dir);
      // Its own entries go when a sync finds it missing; its parent may never name it again.
      storeDirkey(database, cloud::keyOf(*dir));
    }
    for (const auto& file : *deleted.files) deleteFile(database, *file);
  });
  tellChanged(login, {.kinds = CloudLists::allFiles, .folders = parentsOf(deleted)});
  return deleted;
}

Entries xpCloudFileDBService::moveCloudDirFileList(const Login& login, const RequestToken& token,
                                                   const Dirkey& source, const Dirkey& destination,
                                                   const Entries& entries) {
  const std::lock_guard lock(orderMutex_);
  const Entries moved = {toApply(login, token, entries.dirs, entries.dirs),
                         toApply(login, token, entries.files, entries.files)};
  const auto changed = [&](EntryState entry) {
    // The entry may have left the destination again, and that page may be in already.
    if (order_.judge(token, entry) == cloud::ResponseOrder::Verdict::applyAndReload) {
      worker_.write(login, kService + "reloadLists",
                    [destination](base::Database& database) { reloadDir(database, destination); });
    }
    entry.parent = destination.bytes;
    order_.changed(std::move(entry));
  };
  for (const auto& dir : *moved.dirs) changed(EntryState::of(*dir));
  for (const auto& file : *moved.files) changed(EntryState::of(*file));
  changed(EntryState::firstPageOf(destination));
  // It may be gone by now, with all that was moved there.
  const bool isDue = order_.judge(token, EntryState::existence(destination, true)) !=
                     cloud::ResponseOrder::Verdict::apply;
  worker_.write(login, kService + "moveCloudDirFileList", [=](base::Database& database) {
    if (isDue) storeDirkey(database, destination);
    const int64_t now = cloud::CacheTables::tick(database);
    for (const auto& dir : *moved.dirs) {
      run(database,
          "UPDATE table_dir SET pdirkey = ?, written = ? WHERE dirkey = ? AND pdirkey = ?",
          destination, now, cloud::keyOf(*dir), source);
    }
    for (const auto& file : *moved.files) {
      run(database, "UPDATE table_file SET pdirkey = ?, written = ? WHERE id = ? AND pdirkey = ?",
          destination, now, FileId{file->file_id()}, source);
    }
  });
  tellChanged(login, {.folders = {source.bytes, destination.bytes}});
  return moved;
}

void xpCloudFileDBService::updateCloudFileList(const Login& login, const RequestToken& token,
                                               const cloud::FileList& files,
                                               const cloud::FileList& before) {
  const std::lock_guard lock(orderMutex_);
  const cloud::FileList changed = toApply(login, token, files, before ? before : files);
  for (const auto& file : *changed) order_.changed(EntryState::of(*file));
  worker_.write(login, kService + "updateCloudFileList3", [=, this](base::Database& database) {
    logCounts(kService + "updateCloudFileList", 0, changed->size());
    const int64_t now = cloud::CacheTables::tick(database);
    for (const auto& file : *changed) tables_.files.update(database, *file, now);
  });
  tellChanged(login, {.folders = parentsOf({cloud::makeList<DirItem>(), before ? before : files})});
}

// Categories.

void xpCloudFileDBService::fetchCloudFileList(const Login& login, int category, uint32_t offset,
                                              uint32_t count, cloud::CategoryBlock callback) {
  using Found = std::vector<cloud::FilePtr>;
  worker_.read<Found>(
      login, kService + "fetchCloudFileList3",
      [=, this](base::Database& database, Found& found) {
        readAll(tables_.files,
                categoryRows(on(database), category, static_cast<int>(count), offset), found);
      },
      [count, callback = std::move(callback)](Found found, int code) {
        const bool more = code == 0 && found.size() >= count;
        callback(cloud::makeList<FileItem>(std::move(found)), nullptr, more, true,
                 xpZelvarDataFrom::database, code);
      });
}

template <class Select>
void xpCloudFileDBService::readInBulk(const Login& login, const std::string& operation,
                                      Select select, cloud::CategoryBlock callback) {
  worker_.post([=, this, callback = std::move(callback)] {
    std::shared_ptr<cloud::BulkRead> bulk;
    const int code = worker_.readNow(login, operation, [&](base::Database&) {
      bulk = std::make_shared<cloud::BulkRead>(worker_, login, tables_.files, select);
    });
    if (code != 0) {
      return callback(cloud::makeList<FileItem>(), nullptr, false, true, xpZelvarDataFrom::database,
                      code);
    }
    bulkReader_->post([=] { bulk->deliver(operation, callback); });
  });
}

void xpCloudFileDBService::fetchCloudFileListRecursively(const Login& login, int category,
                                                         uint32_t offset,
                                                         cloud::CategoryBlock callback) {
  readInBulk(
      login, kService + "fetchCloudFileListRecursively",
      [=](const Prepare& prepare) {
        constexpr int kAll = -1;
        categoryRows(prepare, category, kAll, offset);
      },
      std::move(callback));
}

void xpCloudFileDBService::fetchCloudFileVersion(
    const Login& login, int category, std::function<void(cloud::ListState, int)> callback) {
  worker_.readVersion<cloud::ListState>(
      login, kService + "fetchCloudFileVersion",
      [category](base::Database& database, cloud::ListState& state) {
        state = stateToFollow(database, category);
      },
      std::move(callback));
}

void xpCloudFileDBService::updateCloudFileVersion(const Login& login, int category,
                                                  const std::string& version) {
  worker_.write(login, kService + "updateCloudFileVersion2",
                [=](base::Database& database) { storeVersion(database, category, version); });
}

std::string xpCloudFileDBService::storedVersion(base::Database& database, int listNumber) {
  return stateOf(database, listNumber).version;
}

void xpCloudFileDBService::storeVersion(base::Database& database, int listNumber,
                                        const std::string& version) {
  cloud::ListState state = stateOf(database, listNumber);
  state.version = version;
  store(database, listNumber, state);
}

bool xpCloudFileDBService::updateCloudFileList(const Login& login, const RequestToken& token,
                                               int category, const cloud::CategoryPage& page,
                                               const cloud::ListState& follows, bool upward) {
  std::vector<EntryState> states = statesOf(page);
  const std::lock_guard lock(orderMutex_);
  if (!order_.accept(token, std::move(states))) return false;
  // Their directory's first page may be younger, and nothing would tell that they have left it.
  std::vector<cloud::FilePtr> overtaken;
  std::ranges::copy_if(*page.added, std::back_inserter(overtaken), [&](const auto& file) {
    const auto firstPage = EntryState::firstPageOf(cloud::parentOf(*file));
    return order_.judge(token, firstPage) != cloud::ResponseOrder::Verdict::apply;
  });
  worker_.write(login, kService + "updateCloudFileList2", [=, this](base::Database& database) {
    logCounts(kService + "updateCloudFileList", page.removed->size(), page.added->size());
    const cloud::ListState known = stateOf(database, category);
    if (known.version != follows.version) return;
    const auto [first, second] = membersOf(category);
    for (const auto& file : *page.removed) {
      run(database, "DELETE FROM table_file WHERE id = ? and (type = ? or type = ?)",
          FileId{file->file_id()}, first, second);
    }
    const int64_t now = cloud::CacheTables::tick(database);
    for (const auto& file : overtaken) reloadUnlessListed(database, *file);
    for (const auto& file : *page.added) tables_.files.replace(database, *file, now);
    store(database, category,
          {.version = page.version,
           .finished = known.finished || (!upward && page.finished()),
           .loadSince = loadSince(known, follows, now)});
  });
  if (page.hasEntries()) tellChanged(login, {.kinds = kindsOf(category)});
  return true;
}

void xpCloudFileDBService::finishCloudFileLoad(const Login& login, int category,
                                               const std::string& version, cloud::KeepBlock keep,
                                               std::function<void(int)> callback) {
  using Left = std::optional<std::vector<std::string>>;
  worker_.read<Left>(
      login, kService + "finishCloudFileLoad",
      [=, this](base::Database& database, Left& left) {
        const cloud::ListState state = stateOf(database, category);
        if (!state.finished || state.version != version) return;
        if (state.loadSince != 0) removeUnnamed(login, database, category, state);
        const auto [first, second] = membersOf(category);
        SQLite::Statement& rows =
            query(database, "SELECT id FROM table_file WHERE type IN (?, ?)", first, second);
        for (left.emplace(); rows.executeStep();) left->push_back(rows.getColumn(0).getString());
      },
      [keep = std::move(keep), callback = std::move(callback)](const Left& left, int code) {
        if (code == 0 && left && keep) keep(*left);
        callback(code);
      });
}

void xpCloudFileDBService::removeUnnamed(const Login& login, base::Database& database, int category,
                                         cloud::ListState state) {
  const auto [first, second] = membersOf(category);
  std::vector<cloud::FilePtr> gone;
  readAll(tables_.files,
          query(database, "SELECT * FROM table_file WHERE type IN (?, ?) AND written < ?", first,
                second, state.loadSince),
          gone);
  for (const auto& file : gone) {
    run(database, "DELETE FROM table_file WHERE id = ?", FileId{file->file_id()});
    // The category may only lag behind, and the folder would never name the file again.
    reloadDir(database, cloud::parentOf(*file));
  }
  state.loadSince = 0;
  store(database, category, state);
  if (!gone.empty()) tellChanged(login, {.kinds = kindsOf(category)});
}

// Single files and searches.

void xpCloudFileDBService::fetchCloudFileList(const Login& login, const FileId& id,
                                              const Dirkey& parent, FilesBlock callback) {
  using Found = std::vector<cloud::FilePtr>;
  worker_.read<Found>(
      login, kService + "fetchCloudFileListSync",
      [=, this](base::Database& database, Found& found) {
        SQLite::Statement& rows =
            id.text.empty()
                ? query(database, "SELECT * FROM table_file WHERE pdirkey = ?", parent)
                : query(database, "SELECT * FROM table_file WHERE id = ? and pdirkey = ?", id,
                        parent);
        readAll(tables_.files, rows, found);
      },
      cloud::asList<FileItem>(std::move(callback)));
}

void xpCloudFileDBService::searchFile(const Login& login, const std::string& keyword,
                                      uint32_t limit, FilesBlock callback) {
  using Found = std::vector<cloud::FilePtr>;
  const std::string operation = kService + "searchFile";
  if (keyword.empty() || limit <= kFewRows) {
    return worker_.read<Found>(
        login, operation,
        [=, this](base::Database& database, Found& found) {
          if (keyword.empty()) return;
          readAll(tables_.files, rowsNamed(on(database), keyword, limit), found);
        },
        cloud::asList<FileItem>(std::move(callback)));
  }
  readInBulk(
      login, operation, [=](const Prepare& prepare) { rowsNamed(prepare, keyword, limit); },
      [found = std::make_shared<Found>(), callback = cloud::asList<FileItem>(std::move(callback))](
          const cloud::FileList& files, const cloud::FileList&, bool, bool finished,
          xpZelvarDataFrom, int code) {
        found->insert(found->end(), files->begin(), files->end());
        if (finished) callback(std::move(*found), code);
      });
}
