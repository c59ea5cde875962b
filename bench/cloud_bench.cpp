// links: service_home service_account
//
// The cloud at home with eight clients at once that have many files each: pages of listings and
// blocks of content served per second, beside SQLite reading the same rows and bare sockets
// carrying the same bytes. Then the cloud of a household after ten years: for which commands others
// wait longest, and how long 20 phones take that wake together. With a folder as its only argument
// it measures that alone, and keeps the cloud there for the next time.
#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>

#include "base/Database.h"
#include "base/Executor.h"
#include "base/RandomSource.h"
#include "base/Wait.h"
#include "base/testing/TempFolder.h"
#include "bench/Household.h"
#include "bench/Measure.h"
#include "sdk/cloud/protocol/activity.pb.h"
#include "sdk/cloud/protocol/albumfeed.pb.h"
#include "sdk/cloud/protocol/clipboard.pb.h"
#include "sdk/cloud/protocol/config.pb.h"
#include "sdk/cloud/protocol/feed.pb.h"
#include "sdk/cloud/protocol/library.pb.h"
#include "sdk/cloud/protocol/picgroup.pb.h"
#include "sdk/cloud/protocol/place.pb.h"
#include "sdk/cloud/protocol/share.pb.h"
#include "service/account/CloudCaller.h"
#include "service/home/HomeCloud.h"

namespace {

constexpr int kClients = 8;
constexpr int kFolders = 100;
constexpr size_t kBlock = 524'288;

/// Runs the work of all clients side by side.
double together(const std::function<void(int client)>& work, int clients = kClients) {
  return seconds([&] {
    std::atomic<int> left = clients;
    for (int client = 0; client < clients; ++client) {
      base::globalExecutor()->post([&, client] {
        work(client);
        --left;
        base::wakeWaiters();
      });
    }
    base::wait([&] { return left == 0; });
  });
}

/// Gives the folder that they are in.
std::string addFiles(service::Cloud& cloud, int client, int files) {
  service::CloudCaller caller(cloud, static_cast<uint64_t>(client) + 1);
  const std::string folder = caller.makeFolder(caller.root(), "folder");
  for (int file = 0; file < files; ++file) {
    caller.addFile(folder, "picture " + std::to_string(file) + ".jpg", std::to_string(file));
  }
  return folder;
}

/// The whole category of pictures, in pages of 1,000. Gives the number of pages.
int readPictures(service::Cloud& cloud, int client) {
  service::CloudCaller caller(cloud, static_cast<uint64_t>(client) + 1);
  zelvar::LibInfoListGetMsgReq request;
  request.set_file_type(24);
  request.set_load_type(1);
  request.set_page_size(1000);
  for (int pages = 1;; ++pages) {
    const auto reply = caller.ask<zelvar::LibInfoListGetMsgRsp>(26113, request);
    if (reply.finish_flag()) return pages;
    request.set_local_version(reply.server_version());
  }
}

/// The same rows, without a service around them.
void readRows(const std::filesystem::path& path, int client) {
  base::Database database(path);
  SQLite::Statement& rows = database.statement(
      "SELECT * FROM entry WHERE user = ? AND kind = 2 AND bin = 0 ORDER BY id DESC");
  rows.bind(1, client + 1);
  size_t bytes = 0;
  while (rows.executeStep()) {
    for (int column = 0; column < rows.getColumnCount(); ++column) {
      bytes += rows.getColumn(column).getString().size();
    }
  }
  if (bytes == 0) std::abort();
}

/// Blocks of one video, by ranges over kept connections, as a client fetches them.
void readBlocks(uint16_t port, const std::string& head, int count) {
  const auto line = base::Connection::open("127.0.0.1", port);
  for (int block = 0; block < count; ++block) {
    const size_t from = static_cast<size_t>(block) * kBlock;
    line->write(head + "Range: bytes=" + std::to_string(from) + "-" +
                std::to_string(from + kBlock - 1) + "\r\n\r\n");
    if (!line->readUntil("\r\n\r\n") || !line->read(kBlock)) std::abort();
  }
}

/// The same bytes from memory, for each line that comes.
void serveBlocks(base::Connection& connection) {
  static const std::string block(kBlock, 'x');
  while (connection.readUntil("\n") && connection.write(block)) {
  }
}

void readBareBlocks(uint16_t port, int count) {
  const auto line = base::Connection::open("127.0.0.1", port);
  for (int block = 0; block < count; ++block) {
    line->write("\n");
    if (!line->read(kBlock)) std::abort();
  }
}

// The household.

using Caller = service::CloudCaller;

/// Another phone that asks for little, again and again.
class Neighbour {
 public:
  explicit Neighbour(std::function<void()> ask) : ask_(std::move(ask)) {
    base::globalExecutor()->post([this] {
      while (!isLeaving_) {
        const double wait = seconds(ask_);
        if (wait > longest_) longest_ = wait;
        ++asked_;
        base::wakeWaiters();
        base::pause(base::Millis(1));
      }
      hasLeft_ = true;
      base::wakeWaiters();
    });
  }
  ~Neighbour() {
    isLeaving_ = true;
    base::wait([this] { return hasLeft_.load(); });
  }
  /// Since the last call. What they wait for just now counts, too.
  double longestWait() {
    base::wait([this, end = asked_ + 1] { return asked_ >= end; });
    return longest_.exchange(0);
  }

 private:
  const std::function<void()> ask_;
  std::atomic<int> asked_ = 0;
  std::atomic<double> longest_ = 0;
  std::atomic<bool> isLeaving_ = false;
  std::atomic<bool> hasLeft_ = false;
};

/// The first page of the root.
void listRoot(Caller& phone, const std::string& root) {
  zelvar::DiskDirFileInfoListMsgReq folder;
  folder.set_dirkey(root);
  folder.set_load_type(1);
  phone.ask<zelvar::DiskDirFileInfoListMsgRsp>(2222, folder);
}

/// What a phone asks for when it wakes, with nothing in its cache.
void wake(Caller& phone) {
  phone.ask<zelvar::DiskUserInfoGetMsgRsp>(2201, zelvar::DiskUserInfoGetMsgReq());
  phone.ask<zelvar::DiskConfigGetMsgRsp>(207000, zelvar::DiskConfigGetMsgReq());
  zelvar::DiskUserConfigGetMsgReq config;
  config.set_get_day_flow_info(true);
  phone.ask<zelvar::DiskUserConfigGetMsgRsp>(2225, config);
  phone.ask<zelvar::PageGetRecentFeedListMsgRsp>(27001, zelvar::PageGetRecentFeedListMsgReq());
  phone.ask<zelvar::ShareDirDirListMsgRsp>(245205, zelvar::ShareDirDirListMsgReq());
  phone.ask<zelvar::ShareDirFeedListMsgRsp>(245240, zelvar::ShareDirFeedListMsgReq());
  phone.ask<zelvar::ShareDirMessageListMsgRsp>(245250, zelvar::ShareDirMessageListMsgReq());
  phone.ask<zelvar::ClipBoardDownloadMsgRsp>(13002, zelvar::ClipBoardDownloadMsgReq());
  phone.ask<zelvar::DiskRecycleOverdueDirFileNumGetMsgRsp>(
      2709, zelvar::DiskRecycleOverdueDirFileNumGetMsgReq());
  listRoot(phone, phone.root());
  zelvar::NoteInfoListGetMsgReq notes;
  notes.set_page_size(100);
  phone.ask<zelvar::NoteInfoListGetMsgRsp>(14030, notes);
  zelvar::LibInfoListGetMsgReq photos;
  photos.set_file_type(24);
  photos.set_load_type(1);
  photos.set_page_size(200);
  phone.ask<zelvar::LibInfoListGetMsgRsp>(26113, photos);
}

struct Step {
  const char* name;
  std::function<void()> ask;
};

/// Gives its id.
std::string addNoteWithPictures(Caller& user) {
  zelvar::NotePreUploadMsgReq announce;
  for (int picture = 0; picture < 4; ++picture)
    announce.add_pics()->set_pic_md5(base::random().bytes(16));
  std::string text;
  const auto expected = user.ask<zelvar::NotePreUploadMsgRsp>(14007, announce);
  for (const auto& picture : expected.pics())
    text += "<img src=\"http://cloud/note_pic/" + picture.pic_id() + "/0\">";
  zelvar::NoteAddMsgReq note;
  note.mutable_html_text()->set_html_content(text);
  return user.ask<zelvar::NoteAddMsgRsp>(14001, note).note_id();
}

/// What touches much of the cloud. All other commands are about a few rows.
std::vector<Step> largeSteps(Caller& user, Caller& member) {
  const auto folder = [&](const std::string& parent, const std::string& name) {
    return Household::folderNamed(user, parent, name);
  };
  const std::string root = user.root();
  const std::string camera = folder(root, "camera");
  const auto search = [&](const char* text, int page) {
    return [&user, text, page] {
      zelvar::SearchMsgReq request;
      request.set_text(text);
      request.set_page_num(page);
      request.set_page_size(40);
      user.ask<zelvar::SearchMsgRsp>(243430, request);
    };
  };
  const auto list = [&](int type, int count) {
    return [&user, type, count] {
      zelvar::LibInfoListGetMsgReq request;
      request.set_file_type(type);
      request.set_load_type(1);
      request.set_page_size(count);
      user.ask<zelvar::LibInfoListGetMsgRsp>(26113, request);
    };
  };
  const auto ask = [&]<class Reply>(uint32_t number, const auto& request, Reply) {
    return [&user, number, request] { user.ask<Reply>(number, request); };
  };
  zelvar::DiskDirFileBatchDeleteExMsgReq remove;
  remove.add_dirs()->set_dirkey(camera);
  remove.mutable_dirs(0)->set_parent_dirkey(root);
  zelvar::DiskRecycleDirFileBatchRestoreMsgReq restore;
  restore.add_dirs()->set_dirkey(camera);
  zelvar::DiskRecycleDirFileClearMsgReq clear;
  clear.add_dirs()->set_dirkey(camera);
  zelvar::DiskDirAttrModifyMsgReq rename;
  rename.set_dirkey(camera);
  rename.set_new_dir_name("photos");
  zelvar::DiskDirFileBatchMoveMsgReq move;
  move.set_src_dirkey(root);
  move.set_dst_dirkey(folder(root, "copy 1"));
  move.add_dirs()->set_dirkey(folder(root, "copy 2"));
  zelvar::DiskPicBackupReq backup;
  backup.set_auto_backup(true);
  backup.set_file_name("film.mp4");
  backup.set_sha(base::sha1("small film"));
  backup.set_file_size(10);
  backup.mutable_ext_info()->set_orig_sha(base::sha1("film"));
  zelvar::DiskUserConfigGetMsgReq today;
  today.set_get_day_flow_info(true);
  zelvar::NoteDeleteMsgReq notes;
  for (int note = 0; note < 100; ++note) notes.add_note_ids(addNoteWithPictures(user));
  zelvar::DiskPicGroupDeleteReq group;
  group.set_group_id(2);
  zelvar::LibPicVideoInfoListGetMsgReq times;
  times.set_page_size(1000);
  zelvar::ZelvarShareAddV2MsgReq share;
  share.add_dirs()->set_dirkey(camera);
  const std::string link = user.ask<zelvar::ZelvarShareAddV2MsgRsp>(12100, share).share_link();
  zelvar::ZelvarShareSaveDataMsgReq save;
  save.set_share_key(link.substr(link.rfind('/') + 1));
  save.set_dst_dirkey(member.root());
  zelvar::ShareDirDirFileCopyFromZelvarMsgReq copy;
  const auto albums =
      user.ask<zelvar::ShareDirDirListMsgRsp>(245205, zelvar::ShareDirDirListMsgReq());
  const std::string album = albums.dirs(0).dir().dirkey();
  copy.set_src_dirkey(root);
  copy.set_dst_dirkey(album);
  copy.add_dirs()->set_dirkey(folder(root, "scans"));
  zelvar::ShareDirDirDeleteMsgReq dissolve;
  dissolve.set_dirkey(album);
  return {
      {"search, first page", search("IMG", 0)},
      {"search, second page", search("IMG", 1)},
      {"search for a city", search("北京", 0)},
      {"cities", ask(243403, zelvar::GetTagListMsgReq(), zelvar::GetTagListMsgRsp())},
      {"groups of pictures",
       ask(26121, zelvar::LibGetPicGroupMsgReq(), zelvar::LibGetPicGroupMsgRsp())},
      {"remove a group", ask(2802, group, zelvar::DiskPicGroupDeleteRsp())},
      {"1,000 photos", list(24, 1000)},
      {"favourites", list(101, 1000)},
      {"starred notes",
       ask(14040, zelvar::NoteStarListGetMsgReq(), zelvar::NoteStarListGetMsgRsp())},
      {"delete 100 notes with pictures", ask(14002, notes, zelvar::NoteDeleteMsgRsp())},
      {"changed folders", ask(2223, zelvar::DiskDirChangedTimeStampGetMsgReq(),
                              zelvar::DiskDirChangedTimeStampGetMsgRsp())},
      {"uploaded today", ask(2225, today, zelvar::DiskUserConfigGetMsgRsp())},
      {"times of photos", ask(26114, times, zelvar::LibPicVideoInfoListGetMsgRsp())},
      {"recent feed",
       ask(27001, zelvar::PageGetRecentFeedListMsgReq(), zelvar::PageGetRecentFeedListMsgRsp())},
      {"shared folders",
       ask(245205, zelvar::ShareDirDirListMsgReq(), zelvar::ShareDirDirListMsgRsp())},
      {"back up a compressed film", ask(2803, backup, zelvar::DiskPicBackupRsp())},
      {"move 5,742 files", ask(2618, move, zelvar::DiskDirFileBatchMoveMsgRsp())},
      {"rename 50,000 files' folder", ask(2615, rename, zelvar::DiskDirAttrModifyMsgRsp())},
      {"save a link to 50,000 files",
       [&member, save] { member.ask<zelvar::ZelvarShareSaveDataMsgRsp>(12005, save); }},
      {"share 27,000 files", ask(245230, copy, zelvar::ShareDirDirFileCopyFromZelvarMsgRsp())},
      {"delete 50,000 files", ask(2509, remove, zelvar::DiskDirFileBatchDeleteExMsgRsp())},
      {"restore 50,000 files", ask(2708, restore, zelvar::DiskRecycleDirFileBatchRestoreMsgRsp())},
      {"delete them again", ask(2509, remove, zelvar::DiskDirFileBatchDeleteExMsgRsp())},
      {"erase 50,000 files", ask(2710, clear, zelvar::DiskRecycleDirFileClearMsgRsp())},
      {"dissolve a shared folder", ask(245202, dissolve, zelvar::ShareDirDirDeleteMsgRsp())},
  };
}

void measureHousehold(const std::filesystem::path& folder) {
  if (!std::filesystem::exists(folder / "kept")) {
    const double filling = seconds([&] {
      service::Cloud cloud(folder / "kept");
      Household(cloud).fill();
    });
    std::printf("a household after ten years, filled in %.0f s\n", filling);
    // Not all of it was uploaded today.
    base::Database(service::Cloud::databasePath(folder / "kept"))
        .execute("UPDATE entry SET created = 1600000000000");
  }
  std::filesystem::remove_all(folder / "used");
  std::filesystem::copy(folder / "kept", folder / "used");
  std::optional<service::Cloud> cloud;
  std::printf("start: %.2f s\n", seconds([&] { cloud.emplace(folder / "used"); }));
  std::printf("start on another port: %.2f s\n", seconds([&] {
                cloud.reset();
                cloud.emplace(folder / "used", service::ContentAddress{.downloadPort = 81});
              }));
  constexpr int kPhones = 20;
  const auto wakeOne = [&](int) {
    Caller phone(*cloud, Household::kUser);
    wake(phone);
  };
  std::printf("%d phones that wake together: %.2f s\n", kPhones, together(wakeOne, kPhones));

  struct Result {
    const char* name;
    double taken;
    double listWaited;
    double noteWaited;
  };
  std::vector<Result> results;
  Caller user(*cloud, Household::kUser);
  Caller member(*cloud, Household::kUser + 1);
  const std::vector<Step> steps = largeSteps(user, member);
  Caller reader(*cloud, Household::kUser);
  Neighbour listing([&, root = user.root()] { listRoot(reader, root); });
  Caller writer(*cloud, Household::kUser + 2);
  zelvar::NoteModifyMsgReq text;
  text.set_note_id(addNoteWithPictures(writer));
  Neighbour writing([&] { writer.ask<zelvar::NoteModifyMsgRsp>(14003, text); });
  for (const Step& step : steps) {
    listing.longestWait();
    writing.longestWait();
    const double taken = seconds(step.ask);
    results.push_back({step.name, taken, listing.longestWait(), writing.longestWait()});
  }
  std::ranges::sort(results, std::greater(), &Result::noteWaited);
  std::printf("%-32s %10s %14s %14s\n", "slowest commands", "took", "a list waited",
              "a note waited");
  for (const auto& [name, taken, listWaited, noteWaited] : results) {
    std::printf("%-32s %7.0f ms %11.0f ms %11.0f ms\n", name, taken * 1000, listWaited * 1000,
                noteWaited * 1000);
  }
}

}  // namespace

int main(int count, char** arguments) {
  if (count > 1 && std::filesystem::is_directory(arguments[1])) {
    measureHousehold(arguments[1]);
    return 0;
  }
  const int files = count > 1 ? std::atoi(arguments[1]) : amountOr(100'000);
  const base::testing::TempFolder folder;
  service::HomeCloud home(folder.path());
  service::Cloud& cloud = home.cloud();

  const int first = files / kFolders;
  std::string folders[kClients];
  const double adding =
      together([&](int client) { folders[client] = addFiles(cloud, client, first); });
  together([&](int client) {
    service::CloudCaller caller(cloud, static_cast<uint64_t>(client) + 1);
    Household::copy(caller, folders[client], kFolders - 1);
  });
  std::printf("%d clients with %d files each: %.0f files added one by one per second\n", kClients,
              files, kClients * first / adding);

  std::atomic<int> pages = 0;
  const double listing = together([&](int client) { pages += readPictures(cloud, client); });
  // The service keeps its database to itself.
  const std::string copy = folder.path() / "copy.db";
  for (const std::string part : {"", "-wal"}) {
    std::filesystem::copy_file(folder.path() / ("accounts.db" + part), copy + part);
  }
  const double plain = together([&](int client) { readRows(copy, client); });
  printRatio("listings of 1,000 files", "/s", pages / listing, "SQLite alone", pages / plain);

  constexpr int blocks = 200;
  const std::string film = base::random().bytes(blocks * kBlock);
  home.content().add(film);
  service::CloudCaller caller(cloud, 1);
  zelvar::DiskFileBatchDownloadMsgReq request;
  request.add_files()->set_file_id(caller.addFile(caller.root(), "film.mp4", film));
  const auto item = caller.ask<zelvar::DiskFileBatchDownloadMsgRsp>(2402, request).files(0);
  const std::string head = "GET " + item.download_url().substr(item.download_url().find('/', 8)) +
                           " HTTP/1.1\r\nHost: cloud\r\nCookie: " + item.cookie_name() + "=" +
                           item.cookie_value() + "\r\n";
  const base::LoopbackServer bare(serveBlocks);
  double serving = 1e9;
  double carrying = 1e9;
  for (int round = roundsOr(5); round > 0; --round) {  // each takes a tenth of a second
    serving = std::min(serving, together([&](int) { readBlocks(home.port(), head, blocks); }));
    carrying = std::min(carrying, together([&](int) { readBareBlocks(bare.port(), blocks); }));
  }
  printRatio("blocks of 512 KiB", "/s", kClients * blocks / serving, "bare sockets",
             kClients * blocks / carrying);
  if (isShortRun()) return 0;

  const base::testing::TempFolder household;
  measureHousehold(household.path());
}
