// links: sdk_cloud_core
//
// The caches of a user with 100,000 photos, each figure beside SQLite alone doing the same inserts
// and reads in the same run.
#include <cstdio>

#include "base/Digest.h"
#include "base/Process.h"
#include "base/Text.h"
#include "base/Wait.h"
#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "bench/SamplePhotos.h"
#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/protocol/Envelope.h"
#include "sdk/cloud/protocol/library.pb.h"

namespace {

constexpr int kPages = 100;
constexpr int kPageSize = 1000;
constexpr int kFolders = kPages * kPageSize / kInFolder;
constexpr int kCategory = 24;
const int kRounds = roundsOr(5);
constexpr int kOffline = 1;

/// A service that has its answers ready, the newest photo first. It does not list folders: they
/// must show from the cache.
class ReadyContext final : public xpZelvarSDKContext {
 public:
  ReadyContext() {
    for (int page = 0; page < kPages; ++page) {
      zelvar::LibInfoListGetMsgRsp answer;
      for (int i = 0; i < kPageSize; ++i) *answer.add_files() = photo(page * kPageSize + i);
      answer.set_server_version("v" + std::to_string(page + 1));
      answer.set_finish_flag(page + 1 == kPages ? 1 : 0);
      pages_.push_back(zelvar::packResponse(26113, answer));
    }
  }
  std::string getCachePath() const override { return folder->path().string(); }
  uint64_t getUin() const override { return 1; }
  void traceLog(const std::string&, xpZelvarLogLevel) override {}
  bool wantsLog(xpZelvarLogLevel) const override { return false; }
  void sendRequest(const std::string& command, std::string, Completion completion) override {
    if (command.ends_with(".2222")) return completion(kOffline, {});
    const std::string& answer = pages_[static_cast<size_t>(next++ % kPages)];
    answers_->post([&answer, completion = std::move(completion)] { completion(0, answer); });
  }

  std::unique_ptr<base::testing::TempFolder> folder = std::make_unique<base::testing::TempFolder>();
  int next = 0;

 private:
  const base::ExecutorPtr answers_ = base::makeExecutor("answers");
  std::vector<std::string> pages_;
};

template <class Work>
double milliseconds(const Work& work) {
  return 1000 * seconds(work);
}

// SQLite alone: the same table with the same indexes, and nothing around it.

constexpr const char* kTable = R"(
  CREATE TABLE file (id PRIMARY KEY NOT NULL, name, size, pdirkey, sha, md5, ctime, mtime, type,
                     ttime, duration, url, latitude, longitude, group_id, orig_size, orig_sha,
                     event_id, music_info, pdir_name, star_flag);
  CREATE INDEX file_by_parent ON file (pdirkey);
  CREATE INDEX file_by_category ON file (type, mtime);
  CREATE INDEX file_by_group ON file (group_id) WHERE group_id IS NOT NULL;)";

void insertPlainly(base::Database& database, const std::vector<zelvar::FileItem>& files) {
  database.execute(kTable);
  SQLite::Statement insert(database.handle(),
                           "INSERT INTO file VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, NULL, ?, ?, ?, "
                           "NULL, NULL, NULL, NULL, NULL, ?, ?)");
  const auto bytes = [&](int place, const std::string& value) {
    insert.bindNoCopy(place, value.data(), static_cast<int>(value.size()));
  };
  for (size_t begin = 0; begin < files.size(); begin += kPageSize) {
    SQLite::Transaction page(database.handle());
    for (size_t i = begin; i < begin + kPageSize; ++i) {
      const zelvar::FileItem& file = files[i];
      insert.bindNoCopy(1, file.file_id());
      insert.bindNoCopy(2, file.file_name());
      insert.bind(3, file.file_size());
      bytes(4, file.parent_dirkey());
      bytes(5, file.sha());
      bytes(6, file.md5());
      insert.bind(7, file.create_time());
      insert.bind(8, file.modify_time());
      insert.bind(9, file.file_type());
      insert.bind(10, file.ext_info().taken_time());
      insert.bindNoCopy(11, file.ext_info().thumb_url());
      insert.bind(12, file.ext_info().latitude());
      insert.bind(13, file.ext_info().longitude());
      insert.bindNoCopy(14, file.parent_dir_name());
      insert.bind(15, file.star_flag());
      insert.exec();
      insert.reset();
    }
    page.commit();
  }
}

size_t readPlainly(base::Database& database, const std::string& condition) {
  SQLite::Statement rows(database.handle(), "SELECT * FROM file " + condition);
  size_t sum = 0;
  while (rows.executeStep()) {
    for (int column = 0; column < 21; ++column) {
      sum += static_cast<size_t>(rows.getColumn(column).getBytes());
    }
  }
  return sum;
}

double wholeCategory(size_t& files) {
  const base::Signal cached;
  files = 0;
  return milliseconds([&] {
    base::shared<xpCloudFileDBService>()->fetchCloudFileListRecursively(
        cloud::currentLogin(), kCategory, 0,
        [&](const cloud::FileList& added, const cloud::FileList&, bool, bool finished,
            xpZelvarDataFrom, int) {
          files += added->size();
          if (finished) cached.raise();
        });
    cached.wait();
  });
}

}  // namespace

int main() {
  std::vector<zelvar::FileItem> photos;
  for (int i = 0; i < kPages * kPageSize; ++i) photos.push_back(photo(i));
  const auto context = std::make_shared<ReadyContext>();
  const auto sdk = base::shared<xpZelvarSDK>();
  sdk->registerContext(context);

  double plainInsert = 1e9;
  double firstSync = 1e9;
  std::unique_ptr<base::testing::TempFolder> plainFolder;
  std::unique_ptr<base::Database> plain;
  for (int round = 0; round < kRounds; ++round) {
    plain.reset();
    plainFolder = std::make_unique<base::testing::TempFolder>();
    plain = std::make_unique<base::Database>(*plainFolder / "plain.db");
    plainInsert = std::min(plainInsert, milliseconds([&] { insertPlainly(*plain, photos); }));

    context->folder = std::make_unique<base::testing::TempFolder>();
    context->next = 0;
    firstSync = std::min(firstSync, milliseconds([&] {
                           const base::Signal stored;
                           sdk->fetchFileListRecursively(
                               kCategory, 0, [&](auto&&, auto&&, bool, bool finished, auto&&...) {
                                 if (finished) stored.raise();
                               });
                           stored.wait();
                         }));
  }
  printRatio("first sync of 100,000 files", "ms", firstSync, "SQLite alone", plainInsert);

  size_t files = 0;
  double category = 1e9;
  double plainCategory = 1e9;
  const double before = residentMegabytes();
  double most = 0;
  for (int round = 0; round < kRounds; ++round) {
    plainCategory =
        std::min(plainCategory, milliseconds([&] {
                   readPlainly(*plain, "WHERE type = 2 OR type = 4 ORDER BY mtime DESC");
                 }));
    category = std::min(category, wholeCategory(files));
    most = std::max(most, residentMegabytes());
  }
  printRatio("whole category", "ms", category, "SQLite alone", plainCategory);
  std::printf("%zu rows took %.0f MB\n", files, most - before);

  // Each folder once, so that its lists are not in memory yet.
  double folder = 1e9;
  double plainListing = 1e9;
  for (int i = 0; i < kFolders; ++i) {
    const std::string key = folderKey(i);
    plainListing = std::min(plainListing, milliseconds([&] {
                              readPlainly(*plain, "WHERE pdirkey = x'" + base::toHex(key) + "'");
                            }));
    folder = std::min(folder, milliseconds([&] {
                        const base::Signal shown;
                        sdk->fetchDirFileList({key}, [=](auto&&, auto&&, bool, auto source, int) {
                          if (source == xpZelvarDataFrom::database) shown.raise();
                        });
                        shown.wait();
                      }));
  }
  printRatio("folder of 10,000 files", "ms", folder, "SQLite alone", plainListing);

  constexpr int kLookUps = 20'000;
  const double ancestors = milliseconds([&] {
    for (int i = 0; i < kLookUps; ++i) {
      const base::Signal found;
      sdk->fetchDir({folderKey(i % kFolders)}, [=](auto&&...) { found.raise(); });
      found.wait();
    }
  });
  std::printf("one ancestor of a folder      %7.1f us\n", ancestors * 1000 / kLookUps);
}
