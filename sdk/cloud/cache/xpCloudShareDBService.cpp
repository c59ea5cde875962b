#include "sdk/cloud/cache/xpCloudShareDBService.h"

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
const MessageTable<ShareDirFileMsgRsp> fileAnswers("table_file_answer");
const MessageTable<ShareDirFeed> feeds("table_feed");
const MessageTable<ShareDirFeedMsgRsp> feedAnswers("table_feed_answer");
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
  fileAnswers.create(database);
  feeds.create(database);
  feedAnswers.create(database);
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

template <class Item, class Answer>
struct Answered {
  std::shared_ptr<const Item> item;
  std::shared_ptr<const Answer> answer;
};

const FileItem& itemIn(const ShareDirFileMsgRsp& response) {
  return response.file();
}
const ShareDirFeed& itemIn(const ShareDirFeedMsgRsp& response) {
  return response.feed();
}

template <class Item, class Answer>
auto readAnswered(const MessageTable<Item>& items, const MessageTable<Answer>& answers,
                  const std::string& key) {
  return [&items, &answers, key](base::Database& database, Answered<Item, Answer>& found) {
    found = {items.find(database, key), answers.find(database, key)};
    if (!found.item && found.answer) found.item = {found.answer, &itemIn(*found.answer)};
  };
}

template <class Item, class Answer>
auto apart(xpCloudShareDBService::AnswerBlock<Item, Answer> answer) {
  return [answer = std::move(answer)](Answered<Item, Answer> found, int code) {
    answer(std::move(found.item), std::move(found.answer), code);
  };
}

}  // namespace

xpCloudShareDBService::xpCloudShareDBService() : worker_("xpCloudShareDB", &create) {}

void xpCloudShareDBService::fetchVersion(const Login& login, const char* operation,
                                         const std::string& list, VersionBlock answer) {
  worker_.readVersion<std::string>(
      login, service + operation,
      [=](base::Database& database, std::string& version) { version = versionOf(database, list); },
      std::move(answer));
}

// Albums.

void xpCloudShareDBService::fetchDirListVersion(const Login& login, VersionBlock answer) {
  fetchVersion(login, "fetchDirListVersion", albumList, std::move(answer));
}

void xpCloudShareDBService::updateDirListVersion(const Login& login, const std::string& version) {
  worker_.write(login, service + "updateDirListVersion",
                [=](base::Database& database) { putVersion(database, albumList, version); });
}

void xpCloudShareDBService::fetchDirList(const Login& login, ListBlock<ShareDirDir> answer) {
  worker_.read<MessageTable<ShareDirDir>::Messages>(login, service + "fetchDirList",
                                                    readList(albums), asList(std::move(answer)));
}

void xpCloudShareDBService::updateDirList(const Login& login, cloud::ListOf<ShareDirDir> list,
                                          const std::string& version) {
  worker_.write(login, service + "updateDirList",
                listUpdate(albums, albumList, std::move(list), {.to = version}));
}

void xpCloudShareDBService::fetchShareRootDir(const Login& login, const Dirkey& dirkey,
                                              ItemBlock<ShareDirDir> answer) {
  worker_.read<std::shared_ptr<const ShareDirDir>>(
      login, service + "fetchShareRootDir", readItem(albums, dirkey.bytes), std::move(answer));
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
                                          ItemBlock<DirItem> answer) {
  worker_.readHere<cloud::DirPtr>(login, service + "fetchShareDir", readItem(folders, dirkey.bytes),
                                  std::move(answer));
}

void xpCloudShareDBService::fetchDirFileVersion(const Login& login, const Dirkey& dirkey,
                                                VersionBlock answer) {
  fetchVersion(login, "fetchDirFileVersion", listOf(dirkey), std::move(answer));
}

void xpCloudShareDBService::fetchDirFileList(
    const Login& login, const Dirkey& dirkey,
    std::function<void(cloud::FileList, cloud::DirList, int)> answer) {
  struct Found {
    std::vector<cloud::FilePtr> files;
    std::vector<cloud::DirPtr> dirs;
  };
  worker_.read<Found>(
      login, service + "fetchDirFileList",
      [=](base::Database& database, Found& found) {
        found = {files.list(database, dirkey.bytes), folders.list(database, dirkey.bytes)};
      },
      [answer = std::move(answer)](Found found, int code) {
        answer(cloud::makeList<FileItem>(std::move(found.files)),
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
}

// Single files.

void xpCloudShareDBService::fetchFile(const Login& login, const cloud::FileId& id,
                                      AnswerBlock<FileItem, ShareDirFileMsgRsp> answer) {
  worker_.read<Answered<FileItem, ShareDirFileMsgRsp>>(login, service + "fetchFile",
                                                       readAnswered(files, fileAnswers, id.text),
                                                       apart(std::move(answer)));
}

void xpCloudShareDBService::updateFile(const Login& login,
                                       std::shared_ptr<const ShareDirFileMsgRsp> response,
                                       bool intoList) {
  worker_.write(login, service + "updateFile", [=](base::Database& database) {
    const FileItem& file = response->file();
    if (intoList) put(database, file, file.parent_dirkey());
    fileAnswers.put(database, file.file_id(), *response);
  });
}

void xpCloudShareDBService::deleteFile(const Login& login, const cloud::FileId& id) {
  worker_.write(login, service + "deleteFile", [=](base::Database& database) {
    files.remove(database, id.text);
    fileAnswers.remove(database, id.text);
  });
}

// The feed and the messages.

void xpCloudShareDBService::fetchFeedVersion(const Login& login, VersionBlock answer) {
  fetchVersion(login, "fetchFeedVersion", feedList, std::move(answer));
}

void xpCloudShareDBService::fetchFeedList(const Login& login, ListBlock<ShareDirFeed> answer) {
  worker_.read<MessageTable<ShareDirFeed>::Messages>(login, service + "fetchFeedList",
                                                     readList(feeds), asList(std::move(answer)));
}

void xpCloudShareDBService::updateFeedList(const Login& login, cloud::ListOf<ShareDirFeed> list,
                                           const cloud::VersionStep& step) {
  worker_.write(login, service + "updateFeedList",
                listUpdate(feeds, feedList, std::move(list), step));
}

void xpCloudShareDBService::fetchFeed(const Login& login, const std::string& feedId,
                                      AnswerBlock<ShareDirFeed, ShareDirFeedMsgRsp> answer) {
  worker_.read<Answered<ShareDirFeed, ShareDirFeedMsgRsp>>(login, service + "fetchFeed",
                                                           readAnswered(feeds, feedAnswers, feedId),
                                                           apart(std::move(answer)));
}

void xpCloudShareDBService::updateFeed(const Login& login,
                                       std::shared_ptr<const ShareDirFeedMsgRsp> response,
                                       bool intoList) {
  worker_.write(login, service + "updateFeed", [=](base::Database& database) {
    if (intoList) put(database, response->feed());
    feedAnswers.put(database, response->feed().feed_id(), *response);
  });
}

void xpCloudShareDBService::fetchMessageVersion(const Login& login, VersionBlock answer) {
  fetchVersion(login, "fetchMessageVersion", messageList, std::move(answer));
}

void xpCloudShareDBService::fetchMessageList(const Login& login,
                                             ListBlock<ShareDirMessage> answer) {
  worker_.read<MessageTable<ShareDirMessage>::Messages>(
      login, service + "fetchMessageList", readList(messages), asList(std::move(answer)));
}

void xpCloudShareDBService::updateMessageList(const Login& login,
                                              cloud::ListOf<ShareDirMessage> list,
                                              const cloud::VersionStep& step) {
  worker_.write(login, service + "updateMessageList",
                listUpdate(messages, messageList, std::move(list), step));
}
