#include "sdk/cloud/cache/xpCloudShareDBService.h"

#include "sdk/cloud/cache/LostVersions.h"
#include "sdk/cloud/cache/MessageTable.h"
#include "sdk/cloud/protocol/album.pb.h"
#include "sdk/cloud/protocol/albumfeed.pb.h"
#include "sdk/cloud/protocol/albumfile.pb.h"

namespace {

using base::Blob;
using cloud::asList;
using cloud::MessageTable;
using namespace zelvar;

const std::string service = "xpCloudShareDBService::";

const MessageTable<ShareDirDir> albums("table_album");
const MessageTable<DirItem> folders("table_dir");
const MessageTable<FileItem> files("table_file");
const MessageTable<ShareDirFileMsgRsp> fileResponses("table_file_answer");
const MessageTable<ShareDirFeed> feeds("table_feed");
const MessageTable<ShareDirFeedMsgRsp> feedResponses("table_feed_answer");
const MessageTable<ShareDirMessage> messages("table_message");

// The lists that have a version. That of a folder stands under the folder's key.
const std::string albumList = "albums";
const std::string feedList = "feeds";
const std::string messageList = "messages";
std::string listOf(const cloud::Dirkey& folder) {
  return "folder " + folder.bytes;
}

void create(base::Database& database) {
  albums.create(database);
  folders.create(database);
  files.create(database);
  fileResponses.create(database);
  feeds.create(database);
  feedResponses.create(database);
  messages.create(database);
  database.execute("CREATE TABLE IF NOT EXISTS table_version (list PRIMARY KEY NOT NULL, version)");
}

std::string versionOf(base::Database& database, const std::string& list) {
  SQLite::Statement& row =
      query(database, "SELECT version FROM table_version WHERE list = ?", Blob{list});
  return row.executeStep() ? row.getColumn(0).getString() : std::string();
}

void putVersion(base::Database& database, const std::string& list, const std::string& version) {
  run(database, "INSERT OR REPLACE INTO table_version VALUES (?, ?)", Blob{list}, version);
}

void put(base::Database& database, const ShareDirDir& album) {
  albums.put(database, album.dir().dirkey(), album, album.dir().create_time());
}
void put(base::Database& database, const ShareDirFeed& feed) {
  feeds.put(database, feed.feed_id(), feed, static_cast<int64_t>(feed.create_time()));
}
void put(base::Database& database, const ShareDirMessage& message) {
  messages.put(database, message.message_id(), message,
               static_cast<int64_t>(message.create_time()));
}
void put(base::Database& database, const FileItem& file, const std::string& folder) {
  files.put(database, file.file_id(), file, file.modify_time(), folder);
}

/// The service sends the whole list each time, and another version when something in it is new.
void tellOfAlbums(const cloud::Login& login, base::Database& database, const std::string& version) {
  if (versionOf(database, albumList) == version) return;
  cloud::tellChanged(login, {.kinds = CloudLists::sharedFolders});
}

/// Replaces or adds to a list that has a version.
template <class Item>
cloud::CacheWorker::Work listUpdate(const MessageTable<Item>& table, const std::string& list,
                                    cloud::ListOf<Item> items, const cloud::VersionStep& step) {
  return [=, &table, &list](base::Database& database) {
    if (!step.follows(versionOf(database, list))) return;
    if (step.replaces()) table.clear(database);
    for (const auto& item : *items) put(database, *item);
    putVersion(database, list, step.to);
  };
}

template <class Item>
auto readList(const MessageTable<Item>& table) {
  return [&table](base::Database& database, std::vector<std::shared_ptr<const Item>>& items) {
    items = table.list(database);
  };
}

template <class Item>
auto readItem(const MessageTable<Item>& table, const std::string& key) {
  return [&table, key](base::Database& database, std::shared_ptr<const Item>& item) {
    item = table.find(database, key);
  };
}

template <class Item, class Response>
struct WithResponse {
  std::shared_ptr<const Item> item;
  std::shared_ptr<const Response> response;
};

const FileItem& itemIn(const ShareDirFileMsgRsp& response) {
  return response.file();
}
const ShareDirFeed& itemIn(const ShareDirFeedMsgRsp& response) {
  return response.feed();
}

template <class Item, class Response>
auto readWithResponse(const MessageTable<Item>& items, const MessageTable<Response>& responses,
                      const std::string& key) {
  return [&items, &responses, key](base::Database& database, WithResponse<Item, Response>& found) {
    found = {items.find(database, key), responses.find(database, key)};
    if (!found.item && found.response) found.item = {found.response, &itemIn(*found.response)};
  };
}

template <class Item, class Response>
auto apart(xpCloudShareDBService::ResponseBlock<Item, Response> callback) {
  return [callback = std::move(callback)](WithResponse<Item, Response> found, int code) {
    callback(std::move(found.item), std::move(found.response), code);
  };
}

}  // namespace

xpCloudShareDBService::xpCloudShareDBService() : worker_("xpCloudShareDB", &create) {}

void xpCloudShareDBService::fetchVersion(const Login& login, const char* operation,
                                         const std::string& list, VersionBlock callback) {
  worker_.readVersion<std::string>(
      login, service + operation,
      [=](base::Database& database, std::string& version) { version = versionOf(database, list); },
      std::move(callback));
}

/// But for that of the albums, which come as a whole each time.
void xpCloudShareDBService::markVersions(const Login& login) {
  worker_.write(login, service + "markVersions", [](base::Database& database) {
    run(database, cloud::LostVersions::markColumn("table_version") + " WHERE list <> ?",
        Blob{albumList});
  });
}

// Albums.

void xpCloudShareDBService::fetchDirListVersion(const Login& login, VersionBlock callback) {
  fetchVersion(login, "fetchDirListVersion", albumList, std::move(callback));
}

void xpCloudShareDBService::updateDirListVersion(const Login& login, const std::string& version) {
  worker_.write(login, service + "updateDirListVersion", [=](base::Database& database) {
    tellOfAlbums(login, database, version);
    putVersion(database, albumList, version);
  });
}

void xpCloudShareDBService::fetchDirList(const Login& login, ListBlock<ShareDirDir> callback) {
  worker_.read<MessageTable<ShareDirDir>::Messages>(login, service + "fetchDirList",
                                                    readList(albums), asList(std::move(callback)));
}

void xpCloudShareDBService::updateDirList(const Login& login, cloud::ListOf<ShareDirDir> list,
                                          const std::string& version) {
  worker_.write(login, service + "updateDirList",
                [=, update = listUpdate(albums, albumList, std::move(list), {.to = version})](
                    base::Database& database) {
                  tellOfAlbums(login, database, version);
                  update(database);
                });
}

void xpCloudShareDBService::fetchShareRootDir(const Login& login, const Dirkey& dirkey,
                                              ItemBlock<ShareDirDir> callback) {
  worker_.read<std::shared_ptr<const ShareDirDir>>(
      login, service + "fetchShareRootDir", readItem(albums, dirkey.bytes), std::move(callback));
}

void xpCloudShareDBService::updateDir(const Login& login,
                                      std::shared_ptr<const ShareDirDir> album) {
  worker_.write(login, service + "updateDir",
                [=](base::Database& database) { put(database, *album); });
}

void xpCloudShareDBService::deleteDir(const Login& login, const Dirkey& dirkey) {
  worker_.write(login, service + "deleteDir", [=](base::Database& database) {
    albums.remove(database, dirkey.bytes);
    folders.remove(database, dirkey.bytes);
  });
}

// Folders of albums.

void xpCloudShareDBService::fetchShareDir(const Login& login, const Dirkey& dirkey,
                                          ItemBlock<DirItem> callback) {
  worker_.readHere<cloud::DirPtr>(login, service + "fetchShareDir", readItem(folders, dirkey.bytes),
                                  std::move(callback));
}

void xpCloudShareDBService::fetchDirFileVersion(const Login& login, const Dirkey& dirkey,
                                                VersionBlock callback) {
  fetchVersion(login, "fetchDirFileVersion", listOf(dirkey), std::move(callback));
}

void xpCloudShareDBService::fetchDirFileList(
    const Login& login, const Dirkey& dirkey,
    std::function<void(cloud::FileList, cloud::DirList, int)> callback) {
  struct Found {
    std::vector<cloud::FilePtr> files;
    std::vector<cloud::DirPtr> dirs;
  };
  worker_.read<Found>(
      login, service + "fetchDirFileList",
      [=](base::Database& database, Found& found) {
        found = {files.list(database, dirkey.bytes), folders.list(database, dirkey.bytes)};
      },
      [callback = std::move(callback)](Found found, int code) {
        callback(cloud::makeList<FileItem>(std::move(found.files)),
                 cloud::makeList<DirItem>(std::move(found.dirs)), code);
      });
}

void xpCloudShareDBService::updateDirFileList(const Login& login, const Dirkey& dirkey,
                                              const cloud::ListChanges<FileItem>& fileChanges,
                                              const cloud::ListChanges<DirItem>& dirChanges,
                                              const cloud::VersionStep& step) {
  worker_.write(login, service + "updateDirFileList", [=](base::Database& database) {
    if (!step.follows(versionOf(database, listOf(dirkey)))) return;
    const std::string& parent = dirkey.bytes;
    if (step.replaces()) {
      files.clear(database, parent);
      folders.clear(database, parent);
    }
    for (const auto& file : *fileChanges.added) put(database, *file, parent);
    for (const auto& file : *fileChanges.removed) files.remove(database, file->file_id(), parent);
    for (const auto& dir : *dirChanges.added) {
      folders.put(database, dir->dirkey(), *dir, dir->modify_time(), parent);
    }
    for (const auto& dir : *dirChanges.removed) folders.remove(database, dir->dirkey(), parent);
    putVersion(database, listOf(dirkey), step.to);
  });
  if (!fileChanges.empty() || !dirChanges.empty()) {
    cloud::tellChanged(login, {.folders = {dirkey.bytes}});
  }
}

// Single files.

void xpCloudShareDBService::fetchFile(const Login& login, const cloud::FileId& id,
                                      ResponseBlock<FileItem, ShareDirFileMsgRsp> callback) {
  worker_.read<WithResponse<FileItem, ShareDirFileMsgRsp>>(
      login, service + "fetchFile", readWithResponse(files, fileResponses, id.text),
      apart(std::move(callback)));
}

void xpCloudShareDBService::updateFile(const Login& login,
                                       std::shared_ptr<const ShareDirFileMsgRsp> response) {
  worker_.write(login, service + "updateFile", [=](base::Database& database) {
    const FileItem& file = response->file();
    put(database, file, file.parent_dirkey());
    fileResponses.put(database, file.file_id(), *response);
  });
}

void xpCloudShareDBService::deleteFile(const Login& login, const cloud::FileId& id) {
  worker_.write(login, service + "deleteFile", [=](base::Database& database) {
    files.remove(database, id.text);
    fileResponses.remove(database, id.text);
  });
}

// The feed and the messages.

void xpCloudShareDBService::fetchFeedVersion(const Login& login, VersionBlock callback) {
  fetchVersion(login, "fetchFeedVersion", feedList, std::move(callback));
}

void xpCloudShareDBService::fetchFeedList(const Login& login, ListBlock<ShareDirFeed> callback) {
  worker_.read<MessageTable<ShareDirFeed>::Messages>(login, service + "fetchFeedList",
                                                     readList(feeds), asList(std::move(callback)));
}

void xpCloudShareDBService::updateFeedList(const Login& login, cloud::ListOf<ShareDirFeed> list,
                                           const cloud::VersionStep& step) {
  worker_.write(login, service + "updateFeedList",
                listUpdate(feeds, feedList, std::move(list), step));
}

void xpCloudShareDBService::fetchFeed(const Login& login, const std::string& feedId,
                                      ResponseBlock<ShareDirFeed, ShareDirFeedMsgRsp> callback) {
  worker_.read<WithResponse<ShareDirFeed, ShareDirFeedMsgRsp>>(
      login, service + "fetchFeed", readWithResponse(feeds, feedResponses, feedId),
      apart(std::move(callback)));
}

void xpCloudShareDBService::updateFeed(const Login& login,
                                       std::shared_ptr<const ShareDirFeedMsgRsp> response) {
  worker_.write(login, service + "updateFeed", [=](base::Database& database) {
    put(database, response->feed());
    feedResponses.put(database, response->feed().feed_id(), *response);
  });
}

void xpCloudShareDBService::fetchMessageVersion(const Login& login, VersionBlock callback) {
  fetchVersion(login, "fetchMessageVersion", messageList, std::move(callback));
}

void xpCloudShareDBService::fetchMessageList(const Login& login,
                                             ListBlock<ShareDirMessage> callback) {
  worker_.read<MessageTable<ShareDirMessage>::Messages>(
      login, service + "fetchMessageList", readList(messages), asList(std::move(callback)));
}

void xpCloudShareDBService::updateMessageList(const Login& login,
                                              cloud::ListOf<ShareDirMessage> list,
                                              const cloud::VersionStep& step) {
  worker_.write(login, service + "updateMessageList",
                listUpdate(messages, messageList, std::move(list), step));
}
