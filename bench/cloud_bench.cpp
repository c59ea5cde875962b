// links: service_home service_account
//
// The cloud at home with eight clients at once that have many files each: pages of listings and
// blocks of content served per second, beside SQLite reading the same rows and bare sockets
// carrying the same bytes.
#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>

#include "base/Database.h"
#include "base/Executor.h"
#include "base/RandomSource.h"
#include "base/Wait.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "sdk/cloud/protocol/library.pb.h"
#include "sdk/cloud/protocol/share.pb.h"
#include "service/account/CloudCaller.h"
#include "service/home/HomeCloud.h"

namespace {

constexpr int kClients = 8;
constexpr int kFolders = 100;
constexpr size_t kBlock = 524'288;

/// Runs the work of all clients side by side.
double together(const std::function<void(int client)>& work) {
  return seconds([&] {
    std::atomic<int> left = kClients;
    for (int client = 0; client < kClients; ++client) {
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

/// Has the cloud copy the folder until there are enough of them.
void copyFolder(service::Cloud& cloud, int client, const std::string& folder) {
  service::CloudCaller caller(cloud, static_cast<uint64_t>(client) + 1);
  const std::string root = caller.root();
  zelvar::ZelvarShareAddV2MsgReq share;
  share.add_dirs()->set_dirkey(folder);
  const std::string link = caller.ask<zelvar::ZelvarShareAddV2MsgRsp>(12100, share).share_link();
  zelvar::ZelvarShareSaveDataMsgReq save;
  save.set_share_key(link.substr(link.rfind('/') + 1));
  save.set_dst_dirkey(root);
  for (int copy = 1; copy < kFolders; ++copy) {
    caller.ask<zelvar::ZelvarShareSaveDataMsgRsp>(12005, save);
  }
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

}  // namespace

int main(int count, char** arguments) {
  const int files = count > 1 ? std::atoi(arguments[1]) : 100'000;
  const base::testing::TempFolder folder;
  service::HomeCloud home(folder.path());
  service::Cloud& cloud = home.cloud();

  const int first = files / kFolders;
  std::string folders[kClients];
  const double adding =
      together([&](int client) { folders[client] = addFiles(cloud, client, first); });
  together([&](int client) { copyFolder(cloud, client, folders[client]); });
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
  std::printf("listings of 1,000 files: %.0f pages/s  SQLite alone %.0f pages/s  ratio %.2f\n",
              pages / listing, pages / plain, plain / listing);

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
  for (int round = 0; round < 5; ++round) {  // each takes a tenth of a second
    serving = std::min(serving, together([&](int) { readBlocks(home.port(), head, blocks); }));
    carrying = std::min(carrying, together([&](int) { readBareBlocks(bare.port(), blocks); }));
  }
  std::printf("blocks of 512 KiB: %.0f blocks/s  bare sockets %.0f blocks/s  ratio %.2f\n",
              kClients * blocks / serving, kClients * blocks / carrying, carrying / serving);
}
