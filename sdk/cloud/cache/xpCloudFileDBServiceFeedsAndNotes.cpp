// What the personal cache holds beside files: groups of pictures, recent activity and notes.

#include "sdk/cloud/cache/MessageTable.h"
#include "sdk/cloud/cache/xpCloudFileDBService.h"
#include "sdk/cloud/net/Logger.h"
#include "sdk/cloud/protocol/feed.pb.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "sdk/cloud/protocol/picgroup.pb.h"

namespace {

using base::Blob;
using cloud::asList;
using namespace zelvar;

const std::string wholeList = "0";  // the key of the list's own version
constexpr int kFeedPageSize = 10;

const cloud::MessageTable<RecentFeedItem> feedTable("table_feed");

/// An entry shows a few of its items at once; all of them are asked for.
enum class Part { preview = 0, detail = 1 };

// The items of an entry lie in one table: its id, the part, the kind of item, its key and the item.

template <class Item>
void putItems(base::Database& database, const std::string& feedId, Part part, int kind,
              const google::protobuf::RepeatedPtrField<Item>& items,
              const std::string& (*keyOf)(const Item&)) {
  for (const Item& item : items) {
    const std::string data = item.SerializeAsString();
    run(database, "INSERT OR REPLACE INTO table_feed_item VALUES (?, ?, ?, ?, ?)", feedId,
        static_cast<int>(part), kind, Blob{keyOf(item)}, Blob{data});
  }
}

enum Kind { dirKind = 0, fileKind = 1, noteKind = 2 };

void putItems(base::Database& database, const std::string& feedId, Part part,
              const RecentFeedDetail& detail) {
  putItems<DirItem>(database, feedId, part, dirKind, detail.dirs(),
                    [](const DirItem& dir) -> const std::string& { return dir.dirkey(); });
  putItems<FileItem>(database, feedId, part, fileKind, detail.files(),
                     [](const FileItem& file) -> const std::string& { return file.file_id(); });
  putItems<NoteItem>(
      database, feedId, part, noteKind, detail.notes(),
      [](const NoteItem& note) -> const std::string& { return note.basic_info().note_id(); });
}

void readItems(base::Database& database, const std::string& feedId, Part part,
               RecentFeedDetail& detail) {
  SQLite::Statement& rows =
      query(database,
            "SELECT kind, data FROM table_feed_item WHERE feed_id = ? AND part = ? ORDER BY rowid",
            feedId, static_cast<int>(part));
  while (rows.executeStep()) {
    const SQLite::Column data = rows.getColumn(1);
    google::protobuf::MessageLite* item = nullptr;
    switch (rows.getColumn(0).getInt()) {
      case dirKind:
        item = detail.add_dirs();
        break;
      case fileKind:
        item = detail.add_files();
        break;
      default:
        item = detail.add_notes();
    }
    cloud::parseColumn(data, *item);
  }
}

cloud::ListState feedVersion(base::Database& database, const std::string& key) {
  SQLite::Statement& row =
      query(database, "SELECT version, finish_flag FROM table_feed_version WHERE key = ?", key);
  if (!row.executeStep()) return {};
  return {.version = row.getColumn(0).getString(), .finished = row.getColumn(1).getInt() != 0};
}

void putFeedVersion(base::Database& database, const std::string& key, const std::string& version,
                    bool finished) {
  run(database, "INSERT OR REPLACE INTO table_feed_version VALUES (?, ?, ?)", key, version,
      finished ? 1 : 0);
}

using Notes = std::vector<std::shared_ptr<const NoteItem>>;

void readNotes(SQLite::Statement& rows, Notes& notes) {
  while (rows.executeStep()) {
    auto note = std::make_shared<NoteItem>();
    const SQLite::Column data = rows.getColumn(0);
    cloud::parseColumn(data, *note);
    notes.push_back(std::move(note));
  }
}

void writeNotes(base::Database& database, const cloud::ListChanges<NoteItem>& changes) {
  for (const auto& note : *changes.removed) {
    run(database, "DELETE FROM table_note WHERE id = ?", note->basic_info().note_id());
  }
  for (const auto& note : *changes.added) {
    const std::string data = note->SerializeAsString();
    run(database, "INSERT OR REPLACE INTO table_note VALUES (?, ?, ?)",
        note->basic_info().note_id(), note->basic_info().title(), Blob{data});
  }
}

}  // namespace

void xpCloudFileDBService::createFeedsAndNotes(base::Database& database) {
  feedTable.create(database);
  database.execute(R"(
    CREATE TABLE IF NOT EXISTS table_feed_item (
      feed_id, part, kind, item_key, data, PRIMARY KEY (feed_id, part, kind, item_key));
    CREATE TABLE IF NOT EXISTS table_feed_version (key PRIMARY KEY NOT NULL, version, finish_flag);
    CREATE TABLE IF NOT EXISTS table_note (id PRIMARY KEY NOT NULL, title, data);
  )");
}

// Groups of pictures.

void xpCloudFileDBService::fetchGroupImage(const Login& login, int64_t groupId,
                                           FilesBlock callback) {
  constexpr int kPictures = 2;
  using Files = std::vector<cloud::FilePtr>;
  worker_.read<Files>(
      login, kService + "fetchGroupImage",
      [=, this](base::Database& database, Files& files) {
        SQLite::Statement& rows =
            query(database,
                  "SELECT * FROM table_file WHERE group_id = ? AND type = ? ORDER BY mtime DESC",
                  groupId, kPictures);
        cloud::ItemPool<FileItem> pool;
        while (rows.executeStep()) files.push_back(tables_.files.read(rows, pool));
      },
      asList<FileItem>(std::move(callback)));
}

void xpCloudFileDBService::movePicToGroup(const Login& login, uint64_t groupId,
                                          const DiskPicGroupIDMoveMsgRsp& moved) {
  std::vector<cloud::FilePtr> files;
  for (const DiskModFileInfoRsp& each : moved.files()) {
    if (each.ret_code() != 0) continue;
    auto file = std::make_shared<FileItem>();
    file->set_file_id(each.file_id());
    file->mutable_ext_info()->set_pic_group_id(static_cast<int>(groupId));
    files.push_back(std::move(file));
  }
  updateCloudFileList(login, cloud::makeList<FileItem>(std::move(files)));
}

// Recent activity.

void xpCloudFileDBService::fetchFeedVersion(const Login& login, const std::string& key,
                                            std::function<void(std::string, bool, int)> callback) {
  worker_.readVersion<cloud::ListState>(
      login, kService + "fetchFeedVersion",
      [=](base::Database& database, cloud::ListState& state) {
        state = feedVersion(database, key);
      },
      [callback = std::move(callback)](cloud::ListState state, int code) {
        callback(std::move(state.version), state.finished, code);
      });
}

void xpCloudFileDBService::fetchFeedList(const Login& login, uint32_t offset,
                                         std::function<void(cloud::FeedList, bool, int)> callback) {
  using Found = std::vector<std::shared_ptr<const RecentFeedItem>>;
  worker_.read<Found>(
      login, kService + "fetchFeedList",
      [=](base::Database& database, Found& found) {
        for (const auto& entry : feedTable.list(database, {}, kFeedPageSize, offset)) {
          auto whole = std::make_shared<RecentFeedItem>(*entry);
          readItems(database, entry->feed_id(), Part::preview, *whole->mutable_preview());
          found.push_back(std::move(whole));
        }
      },
      [callback = std::move(callback)](Found found, int code) {
        const bool more = found.size() == kFeedPageSize;
        callback(cloud::makeList<RecentFeedItem>(std::move(found)), more, code);
      });
}

void xpCloudFileDBService::updateFeedList(const Login& login,
                                          std::shared_ptr<const PageGetRecentFeedListMsgRsp> page,
                                          const cloud::VersionStep& step) {
  worker_.write(login, kService + "updateFeedList", [=](base::Database& database) {
    if (!step.follows(feedVersion(database, wholeList).version)) return;
    if (step.replaces()) {
      feedTable.clear(database);
      run(database, "DELETE FROM table_feed_item WHERE part = ?", static_cast<int>(Part::preview));
    }
    for (const RecentFeedItem& entry : page->feeds()) {
      RecentFeedItem withoutItems = entry;
      withoutItems.clear_preview();
      feedTable.put(database, entry.feed_id(), withoutItems);
      run(database, "DELETE FROM table_feed_item WHERE feed_id = ? AND part = ?", entry.feed_id(),
          static_cast<int>(Part::preview));
      putItems(database, entry.feed_id(), Part::preview, entry.preview());
    }
    putFeedVersion(database, wholeList, step.to, page->finish_flag());
  });
}

void xpCloudFileDBService::deleteFeedList(const Login& login,
                                          const std::vector<std::string>& feedIds) {
  worker_.write(login, kService + "deleteFeedList", [=](base::Database& database) {
    for (const std::string& id : feedIds) feedTable.remove(database, id);
  });
}

void xpCloudFileDBService::fetchFeedDetail(
    const Login& login, const std::string& feedId,
    std::function<void(std::shared_ptr<const RecentFeedDetail>, int)> callback) {
  worker_.read<RecentFeedDetail>(
      login, kService + "fetchFeedDetail",
      [=](base::Database& database, RecentFeedDetail& detail) {
        readItems(database, feedId, Part::detail, detail);
      },
      [callback = std::move(callback)](RecentFeedDetail detail, int code) {
        callback(std::make_shared<const RecentFeedDetail>(std::move(detail)), code);
      });
}

void xpCloudFileDBService::updateFeedDetail(
    const Login& login, const std::string& feedId,
    std::shared_ptr<const PageGetRecentFeedDetailMsgRsp> page, const cloud::VersionStep& step) {
  worker_.write(login, kService + "updateFeedDetail", [=](base::Database& database) {
    if (!step.follows(feedVersion(database, feedId).version)) return;
    if (step.replaces()) {
      run(database, "DELETE FROM table_feed_item WHERE feed_id = ? AND part = ?", feedId,
          static_cast<int>(Part::detail));
    }
    putItems(database, feedId, Part::detail, page->detail());
    putFeedVersion(database, feedId, step.to, page->finish_flag());
  });
}

void xpCloudFileDBService::deleteFeedDetail(const Login& login, const std::string& feedId,
                                            const std::vector<std::string>& ids,
                                            const std::vector<Dirkey>& dirkeys) {
  worker_.write(login, kService + "deleteFeedDetail", [=](base::Database& database) {
    const std::string items = "DELETE FROM table_feed_item WHERE feed_id = ? AND item_key = ? AND ";
    for (const std::string& id : ids) {
      run(database, items + "kind <> ?", feedId, Blob{id}, static_cast<int>(dirKind));
    }
    for (const Dirkey& dirkey : dirkeys) {
      run(database, items + "kind = ?", feedId, dirkey, static_cast<int>(dirKind));
    }
  });
}

// Notes.

void xpCloudFileDBService::fetchNoteList(const Login& login, NotesBlock callback) {
  worker_.read<Notes>(
      login, kService + "fetchNoteList",
      [](base::Database& database, Notes& notes) {
        readNotes(query(database, "SELECT data FROM table_note"), notes);
      },
      asList<NoteItem>(std::move(callback)));
}

void xpCloudFileDBService::updateNoteList(const Login& login,
                                          const cloud::ListChanges<NoteItem>& changes,
                                          int listNumber, const cloud::VersionStep& step) {
  worker_.write(login, kService + "updateNoteList", [=](base::Database& database) {
    cloud::Logger() << kService << "updateNoteList - "
                    << "deleteNoteListCount:" << changes.removed->size()
                    << ",addNoteListCount:" << changes.added->size() << std::endl;
    if (!step.follows(storedVersion(database, listNumber))) return;
    if (step.replaces()) database.execute("DELETE FROM table_note");
    writeNotes(database, changes);
    storeVersion(database, listNumber, step.to);
  });
  if (!changes.empty()) cloud::tellChanged(login, {.kinds = CloudLists::notes});
}

void xpCloudFileDBService::updateNotes(const Login& login,
                                       const cloud::ListChanges<NoteItem>& changes) {
  worker_.write(login, kService + "updateNotes",
                [changes](auto& database) { writeNotes(database, changes); });
  cloud::tellChanged(login, {.kinds = CloudLists::notes});
}

void xpCloudFileDBService::searchNote(const Login& login, const std::string& keyword,
                                      uint32_t limit, NotesBlock callback) {
  worker_.read<Notes>(
      login, kService + "searchNote",
      [=](base::Database& database, Notes& notes) {
        if (keyword.empty()) return;
        readNotes(
            query(database, "SELECT data FROM table_note WHERE title LIKE ? ESCAPE '^' LIMIT ?",
                  cloud::pattern(keyword), limit),
            notes);
      },
      asList<NoteItem>(std::move(callback)));
}
