#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <random>
#include <set>

#include "base/Digest.h"
#include "base/Executor.h"
#include "base/Wait.h"
#include "base/testing/QuietLog.h"
#include "base/testing/Seeds.h"
#include "base/testing/TempFolder.h"
#include "sdk/cloud/protocol/library.pb.h"
#include "sdk/cloud/protocol/note.pb.h"
#include "sdk/cloud/protocol/recycle.pb.h"
#include "service/account/CloudCaller.h"
#include "service/content/testing/LossyDisk.h"
#include "service/content/tests/UploadByHand.h"

namespace service {
namespace {

/// One client that uploads and erases files while syncs fail now and then.
class Storm {
 public:
  explicit Storm(uint32_t seed) : random_(seed), disk_(seed) { start(); }
  ~Storm() { stop(); }

  void run() {
    for (int left = 10 + below(60); left > 0; --left) {
      if (below(6) == 0) disk_.failSyncs(1 + below(4));
      const int number = below(12);
      const int wish = below(10);
      if (wish == 0) {
        kill();
      } else if (wish <= 2) {
        erase(number);
      } else {
        upload(number);
      }
    }
    disk_.failSyncs(0);
  }

  void cutPower() {
    auto left = std::make_unique<base::testing::TempFolder>();
    disk_.cutPower(folder_->path(), left->path());
    stop();
    folder_ = std::move(left);
    start();
  }

  /// What the client has been told to be in the cloud is there.
  void check() {
    for (const int number : uploaded_) {
      const std::string bytes = content(number);
      EXPECT_TRUE(announce(number).file_exist()) << number;
      EXPECT_TRUE(content_->read(base::sha1(bytes)) == bytes) << number;
    }
  }

 private:
  int below(int limit) { return static_cast<int>(random_() % static_cast<uint32_t>(limit)); }

  /// In the database, or in a file of its own that arrives in one piece or in several.
  static std::string content(int number) {
    constexpr size_t sizes[] = {100'000, 300'000, 600'000};
    return std::string(sizes[number % 3], static_cast<char>('a' + number));
  }

  /// Neither closes anything nor syncs what is under way.
  void kill() {
    disk_.failSyncs(0);
    LossyDisk::kill([this] { stop(); });
    start();
  }

  void stop() {
    caller_.reset();
    content_.reset();
    cloud_.reset();
  }

  void start() {
    const std::filesystem::path& folder = folder_->path();
    cloud_ = std::make_unique<Cloud>(folder, ContentAddress{}, base::Durable::machine);
    content_ = std::make_unique<Content>(folder / "content", ContentRights::of(*cloud_));
    cloud_->setStore(content_->store());
    caller_ = std::make_unique<CloudCaller>(*cloud_, 7);
  }

  zelvar::DiskFileUploadMsgRsp announce(int number) {
    const std::string bytes = content(number);
    zelvar::DiskFileUploadMsgReq request;
    request.set_parent_dirkey(caller_->root());
    request.set_file_name(std::to_string(number));
    request.set_sha(base::sha1(bytes));
    request.set_file_size(bytes.size());
    return caller_->ask<zelvar::DiskFileUploadMsgRsp>(2301, request);
  }

  /// Tries again after a failure, as clients do.
  void upload(int number) {
    const std::string bytes = content(number);
    for (int tries = 0; tries < 3; ++tries) {
      const auto check = announce(number);
      if (caller_->code() != 0) continue;
      if (check.file_exist() || isTaken(bytes, check.check_key())) {
        uploaded_.insert(number);
        return;
      }
    }
  }

  bool isTaken(const std::string& bytes, const std::string& key) {
    const auto isWhole = [](const std::string& answer) {
      return answer.find("\"uploadstate\": 2") != std::string::npos;
    };
    const bool isSmall = std::ssize(bytes) <= kBlockSize;
    const std::string begun = byhand::announce(*content_, bytes, key, isSmall ? bytes : "");
    if (isSmall || begun.find("ukeyid") == std::string::npos) return isWhole(begun);
    std::string answer;
    for (int channel = 1; channel <= 2 && !isWhole(answer); ++channel) {
      const auto block = static_cast<size_t>(channel - 1);
      answer = byhand::send(*content_, begun, channel, block,
                            bytes.substr(block * kBlockSize, kBlockSize));
    }
    return isWhole(answer);
  }

  /// For good.
  void erase(int number) {
    if (uploaded_.erase(number) == 0) return;
    const std::string id = announce(number).file_id();
    zelvar::DiskDirFileBatchDeleteExMsgReq remove;
    remove.add_files()->set_file_id(id);
    remove.mutable_files(0)->set_parent_dirkey(caller_->root());
    caller_->ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, remove);
    zelvar::DiskRecycleDirFileClearMsgReq clear;
    clear.add_files()->set_file_id(id);
    caller_->ask<zelvar::DiskRecycleDirFileClearMsgRsp>(2710, clear);
  }

  std::mt19937 random_;
  LossyDisk disk_;
  std::unique_ptr<base::testing::TempFolder> folder_ =
      std::make_unique<base::testing::TempFolder>();
  std::unique_ptr<Cloud> cloud_;
  std::unique_ptr<Content> content_;
  std::unique_ptr<CloudCaller> caller_;
  std::set<int> uploaded_;
};

/// Sanitizers take several times as long.
#if defined(__SANITIZE_THREAD__) || defined(__SANITIZE_ADDRESS__)
constexpr int kUsualSeeds = 3;
#else
constexpr int kUsualSeeds = 10;
#endif

TEST(PowerCut, TakesNothingThatAClientWasToldToBeInTheCloud) {
  const base::testing::QuietLog quiet;
  base::testing::forSeeds(kUsualSeeds, [](uint64_t seed) {
    Storm storm(static_cast<uint32_t>(seed));
    for (int cuts = 0; cuts < 3; ++cuts) {
      storm.run();
      storm.cutPower();
      storm.check();
    }
  });
}

/// Of so many files in one request: whoever names thousands reads beside the lists.
class PowerCutBesideAReader : public ::testing::TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(PowerCut, PowerCutBesideAReader, ::testing::Values(50, 5000));

TEST_P(PowerCutBesideAReader, TakesNoNote) {
  using namespace std::chrono_literals;
  const base::testing::QuietLog quiet;
  const base::testing::TempFolder folder;
  const base::testing::TempFolder left;
  LossyDisk disk(1);
  std::vector<std::string> notes;
  const auto textOf = [](size_t number) {
    return std::string(100'000, static_cast<char>('a' + number % 26));
  };
  {
    Cloud cloud(folder.path(), {}, base::Durable::machine);
    CloudCaller ada(cloud, 7);
    const auto write = [&](int count) {
      zelvar::NoteAddMsgReq note;
      for (; count > 0; --count) {
        note.mutable_html_text()->set_html_content(textOf(notes.size()));
        notes.push_back(ada.ask<zelvar::NoteAddMsgRsp>(14001, note).note_id());
        EXPECT_EQ(ada.code(), 0);
      }
    };
    zelvar::DiskFileBatchQueryMsgReq list;
    const std::string photo = ada.addFile(ada.root(), "beach.jpg", "beach");
    for (int count = 0; count < GetParam(); ++count) list.add_files()->set_file_id(photo);
    const base::Signal isReading;
    const base::Signal mayEnd;
    const base::Signal hasEnded;
    cloud.setStore({.has = [&](const std::string&, int64_t) {
      isReading.raise();
      return mayEnd.wait(20s);
    }});

    write(35);
    base::globalExecutor()->post([&, phone = CloudCaller(cloud, 7)]() mutable {
      phone.ask<zelvar::DiskFileBatchQueryMsgRsp>(2206, list);
      hasEnded.raise();
    });
    ASSERT_TRUE(isReading.wait(20s));
    write(30);
    mayEnd.raise();
    ASSERT_TRUE(hasEnded.wait(20s));
    disk.failSyncs(1, "accounts.db");
    write(5);
    disk.cutPower(folder.path(), left.path());
  }

  Cloud after(left.path());
  CloudCaller ada(after, 7);
  zelvar::NoteDetailMsgReq request;
  for (size_t number = 0; number < notes.size(); ++number) {
    request.set_note_id(notes[number]);
    const auto note = ada.ask<zelvar::NoteDetailMsgRsp>(14005, request);
    EXPECT_TRUE(note.note().html_text().html_content() == textOf(number)) << number;
  }
}

}  // namespace
}  // namespace service
