#include "sdk/cloud/cache/xpCloudFileDBService.h"

#include <algorithm>
#include <optional>

#include "sdk/cloud/cache/BulkRead.h"
#include "sdk/cloud/cache/LostVersions.h"
#include "sdk/cloud/cache/Statements.h"
#include "sdk/cloud/net/Logger.h"

namespace {

using cloud::Dirkey;
using cloud::Entries;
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

void deleteDir(base::Database& database, const DirItem& dir) {
  run(database, "DELETE FROM table_dir WHERE dirkey = ? and pdirkey = ?", cloud::keyOf(dir),
      cloud::parentOf(dir));
}
void deleteFile(base::Database& database, const FileItem& file) {
  run(database, "DELETE FROM table_file WHERE id = ? and pdirkey = ?", FileId{file.file_id()},
      cloud::parentOf(file));
}

/// What is stored of a list beside its entries.
struct StoredState {
  std::string version;
  bool finished = false;  // for categories
  /// On the cache's clock, when the first page of a load came; 0 once that is complete.
  int64_t loadSince = 0;
};

// Both tables of versions have the same columns behind their keys, but for the finish flag.

StoredState stateOf(base::Database& database, const Dirkey& dirkey) {
  SQLite::Statement& row =
      query(database, "SELECT version, load_since FROM table_dir_version WHERE dirkey = ?", dirkey);
  if (!row.executeStep()) return {};
  return {.version = row.getColumn(0).getString(), .loadSince = row.getColumn(1).getInt64()};
}

void store(base::Database& database, const Dirkey& dirkey, const StoredState& state) {
  run(database, "INSERT OR REPLACE INTO table_dir_version VALUES (?, ?, ?)", dirkey, state.version,
      state.loadSince);
}

StoredState stateOf(base::Database& database, int category) {
  SQLite::Statement& row = query(
      database, "SELECT version, finish_flag, load_since FROM table_file_version WHERE type = ?",
      category);
  if (!row.executeStep()) return {};
  return {.version = row.getColumn(0).getString(),
          .finished = row.getColumn(1).getInt() != 0,
          .loadSince = row.getColumn(2).getInt64()};
}

void store(base::Database& database, int category, const StoredState& state) {
  run(database, "INSERT OR REPLACE INTO table_file_version VALUES (?, ?, ?, ?)", category,
      state.version, state.finished ? 1 : 0, state.loadSince);
}

template <class Key>
cloud::ListState stateToFollow(base::Database& database, const Key& key) {
  const StoredState state = stateOf(database, key);
  return {.version = state.version,
          .finished = state.finished,
          .isLoading = state.version.empty() || state.loadSince != 0};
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

void reloadParentOf(base::Database& database, const Dirkey& dirkey) {
  SQLite::Statement& row =
      query(database, "SELECT pdirkey FROM table_dir WHERE dirkey = ?", dirkey);
  if (row.executeStep()) reloadDir(database, {row.getColumn(0).getString()});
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

void xpCloudFileDBService::markVersions(const Login& login) {
  worker_.write(login, kService + "markVersions", [](base::Database& database) {
    for (const char* table : {"table_dir_version", "table_file_version", "table_feed_version"}) {
      database.execute(cloud::LostVersions::markColumn(table));
    }
    database.execute("INSERT OR IGNORE INTO table_dirkey SELECT dirkey FROM table_dir_version");
  });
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

void xpCloudFileDBService::updateCloudDirFileList(const Login& login, const Dirkey& dirkey,
                                                  const cloud::DirPage& page,
                                                  const std::string& since) {
  worker_.write(login, kService + "updateCloudDirFileList",
                [=, this](base::Database& database) { storePage(database, dirkey, page, since); });
  if (page.hasEntries()) tellChanged(login, {.folders = {dirkey.bytes}});
}

void xpCloudFileDBService::storePage(base::Database& database, const Dirkey& dirkey,
                                     const cloud::DirPage& page, const std::string& since) {
  cloud::Logger() << kService << "updateCloudDirFileList - "
                  << "deleteFileListCount:" << page.filesDeleted->size()
                  << ",addFileListCount:" << page.filesAdded->size()
                  << ",deleteDirListCount:" << page.dirsDeleted->size()
                  << ",addDirListCount:" << page.dirsAdded->size() << std::endl;
  const StoredState known = stateOf(database, dirkey);
  const bool isFirst = since.empty();
  if (known.version != since && !isFirst) return;
  const int64_t now = cloud::CacheTables::tick(database);
  for (const auto& dir : *page.dirsDeleted) deleteDir(database, *dir);
  for (const auto& dir : *page.dirsAdded) tables_.dirs.store(database, *dir, now);
  for (const auto& file : *page.filesDeleted) deleteFile(database, *file);
  for (const auto& file : *page.filesAdded) tables_.files.store(database, *file, now);
  for (const auto& dirs : {page.dirsAdded, page.dirsDeleted}) {
    for (const auto& dir : *dirs) storeDirkey(database, cloud::keyOf(*dir));
  }
  store(database, dirkey, {.version = page.version, .loadSince = isFirst ? now : known.loadSince});
}

void xpCloudFileDBService::finishCloudDirLoad(const Login& login, const Dirkey& dirkey,
                                              const std::string& version,
                                              std::function<void(Entries, int)> callback) {
  worker_.read<Found>(
      login, kService + "finishCloudDirLoad",
      [=, this](base::Database& database, Found& gone) {
        StoredState state = stateOf(database, dirkey);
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
        if (!gone.dirs.empty() || !gone.files.empty()) {
          tellChanged(login, {.folders = {dirkey.bytes}});
        }
      },
      listsOf(std::move(callback)));
}

void xpCloudFileDBService::forgetCloudDir(const Login& login, const Dirkey& dirkey) {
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

void xpCloudFileDBService::deleteCloudDirFileList(const Login& login, const Entries& entries) {
  worker_.write(login, kService + "deleteCloudDirFileList", [=](base::Database& database) {
    for (const auto& dir : *entries.dirs) {
      deleteDir(database, *dir);
      // Its own entries go when a sync finds it missing; its parent may never name it again.
      storeDirkey(database, cloud::keyOf(*dir));
    }
    for (const auto& file : *entries.files) deleteFile(database, *file);
  });
  tellChanged(login, {.kinds = CloudLists::allFiles, .folders = parentsOf(entries)});
}

void xpCloudFileDBService::moveCloudDirFileList(const Login& login, const Dirkey& source,
                                                const Dirkey& destination, const Entries& entries) {
  worker_.write(login, kService + "moveCloudDirFileList", [=](base::Database& database) {
    const int64_t now = cloud::CacheTables::tick(database);
    for (const auto& dir : *entries.dirs) {
      run(database,
          "UPDATE table_dir SET pdirkey = ?, written = ? WHERE dirkey = ? AND pdirkey = ?",
          destination, now, cloud::keyOf(*dir), source);
    }
    for (const auto& file : *entries.files) {
      run(database, "UPDATE table_file SET pdirkey = ?, written = ? WHERE id = ? AND pdirkey = ?",
          destination, now, FileId{file->file_id()}, source);
    }
  });
  tellChanged(login, {.folders = {source.bytes, destination.bytes}});
}

void xpCloudFileDBService::updateCloudFileList(const Login& login, const cloud::FileList& files,
                                               const cloud::FileList& before) {
  worker_.write(login, kService + "updateCloudFileList3", [=, this](base::Database& database) {
    logCounts(kService + "updateCloudFileList", 0, files->size());
    const int64_t now = cloud::CacheTables::tick(database);
    for (const auto& file : *files) tables_.files.update(database, *file, now);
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
                                                  const cloud::VersionStep& step) {
  worker_.write(login, kService + "updateCloudFileVersion2", [=](base::Database& database) {
    if (step.follows(storedVersion(database, category))) storeVersion(database, category, step.to);
  });
}

std::string xpCloudFileDBService::storedVersion(base::Database& database, int listNumber) {
  return stateOf(database, listNumber).version;
}

void xpCloudFileDBService::storeVersion(base::Database& database, int listNumber,
                                        const std::string& version) {
  StoredState state = stateOf(database, listNumber);
  state.version = version;
  store(database, listNumber, state);
}

void xpCloudFileDBService::updateCloudFileList(const Login& login, int category,
                                               const cloud::CategoryPage& page,
                                               const std::string& since, bool upward) {
  worker_.write(login, kService + "updateCloudFileList2", [=, this](base::Database& database) {
    logCounts(kService + "updateCloudFileList", page.removed->size(), page.added->size());
    const StoredState known = stateOf(database, category);
    if (known.version != since) return;
    const auto [first, second] = membersOf(category);
    for (const auto& file : *page.removed) {
      run(database, "DELETE FROM table_file WHERE id = ? and (type = ? or type = ?)",
          FileId{file->file_id()}, first, second);
    }
    const int64_t now = cloud::CacheTables::tick(database);
    for (const auto& file : *page.added) tables_.files.replace(database, *file, now);
    store(database, category,
          {.version = page.version,
           .finished = known.finished || (!upward && page.finished()),
           .loadSince = since.empty() ? now : known.loadSince});
  });
  if (page.hasEntries()) tellChanged(login, {.kinds = kindsOf(category)});
}

void xpCloudFileDBService::finishCloudFileLoad(const Login& login, int category,
                                               const std::string& version, cloud::KeepBlock keep,
                                               std::function<void(int)> callback) {
  using Left = std::optional<std::vector<std::string>>;
  worker_.read<Left>(
      login, kService + "finishCloudFileLoad",
      [=, this](base::Database& database, Left& left) {
        StoredState state = stateOf(database, category);
        if (!state.finished || state.version != version) return;
        const auto [first, second] = membersOf(category);
        if (state.loadSince != 0) {
          const int gone =
              run(database, "DELETE FROM table_file WHERE type IN (?, ?) AND written < ?", first,
                  second, state.loadSince);
          if (gone > 0) tellChanged(login, {.kinds = kindsOf(category)});
          state.loadSince = 0;
          store(database, category, state);
        }
        SQLite::Statement& rows =
            query(database, "SELECT id FROM table_file WHERE type IN (?, ?)", first, second);
        for (left.emplace(); rows.executeStep();) left->push_back(rows.getColumn(0).getString());
      },
      [keep = std::move(keep), callback = std::move(callback)](const Left& left, int code) {
        if (code == 0 && left && keep) keep(*left);
        callback(code);
      });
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
