#include <gtest/gtest.h>

#include <set>

#include "base/Simulation.h"
#include "base/Text.h"
#include "base/testing/ResourceLimit.h"
#include "base/testing/Seeds.h"
#include "base/testing/TempFolder.h"
#include "sdk/transfer/upload/testing/FakeApplication.h"
#include "sdk/transfer/upload/testing/InProcessUploads.h"
#include "sdk/transfer/upload/xpRESTfulSDK.h"

namespace {

struct TestFile {
  std::string bytes;
  std::vector<std::string> sha;
};

/// Files around the sizes where something changes, with their digests.
const std::map<std::string, TestFile>& testFiles() {
  static const auto files = [] {
    std::map<std::string, TestFile> all;
    for (const size_t size : {1, 524'287, 524'288, 524'289, 2'500'000}) {
      std::string bytes(size, '\0');
      uint32_t state = static_cast<uint32_t>(size);
      for (char& byte : bytes) byte = static_cast<char>((state = state * 1'664'525 + 1) >> 24);
      all["file-" + std::to_string(size)] = {bytes, {}};
    }
    std::map<std::string, std::string> contents;
    for (const auto& [name, file] : all) contents[name] = file.bytes;
    xpRESTfulSDK::init({}, std::make_shared<FakeApplication>(contents));
    for (auto& [name, file] : all) {
      for (const auto& digest : xpRESTfulSDK::calcSHA(name)) {
        file.sha.push_back(base::toHex(digest));
      }
    }
    return all;
  }();
  return files;
}

/// A phone that uploads all files through storms and kills, and starts again what has not ended
/// well, as the transfer list does.
class Storm {
 public:
  Storm(uint64_t seed, unsigned faults) : machine_(seed), faults_(faults) {}

  void run() {
    for (int day = 0; day < 100 && uploaded_.size() < testFiles().size(); ++day) {
      const auto phone = machine_.start("phone");
      machine_.call(phone, [&] { start(); });
      if (faults_ > 0 && machine_.random().below(2) == 0) {
        const base::testing::ResourceLimit fullDisk(RLIMIT_FSIZE, 600'000);
        machine_.runFor(base::Millis(machine_.random().below(1000)));
      }
      if (machine_.random().below(2) == 0) {
        machine_.runFor(base::Millis(machine_.random().below(2000)));
      } else {
        machine_.run();
        EXPECT_EQ(ended_.size(), tasks_.size()) << "a task that never ends";
      }
      machine_.kill(phone);
    }
    EXPECT_EQ(uploaded_.size(), testFiles().size());
  }

 private:
  /// Checks each word about a task at the moment it comes.
  class Phone final : public FakeApplication {
   public:
    Phone(Storm& storm, std::map<std::string, std::string> files)
        : FakeApplication(std::move(files), base::Millis(100)), storm_(storm) {}
    void uploadFinish(const std::string& taskID, int32_t code, const std::string&) override {
      storm_.taskEnded(taskID);
      if (code == 0) storm_.taskUploaded(taskID);
    }
    void uploadCancelled(const std::string& taskID) override { storm_.taskEnded(taskID); }

   private:
    Storm& storm_;
  };

  void start() {
    ended_.clear();
    tasks_.clear();
    const InProcessUploads::Conditions conditions{faults_, base::Millis(300)};
    const auto transport = std::make_shared<InProcessUploads>(content_, conditions);
    transport->departure = [this](const std::string& taskID) {
      EXPECT_FALSE(ended_.contains(taskID)) << "sent after the end";
    };
    UploadTransport::setShared(transport);
    std::map<std::string, std::string> contents;
    for (const auto& [name, file] : testFiles()) contents[name] = file.bytes;
    xpRESTfulSDK::init({}, std::make_shared<Phone>(*this, contents));
    xpRESTfulSDK::setHosts("upload.test", "report.test");

    for (const auto& [name, file] : testFiles()) {
      if (uploaded_.contains(name)) continue;
      const std::string id = xpRESTfulSDK::createXpUploadTask({.uin = 7,
                                                               .descriptor = name,
                                                               .checkKey = base::toHex(name),
                                                               .sha = file.sha,
                                                               .serverIP = "127.0.0.1",
                                                               .newVlt = true});
      tasks_[id] = name;
      xpRESTfulSDK::startTask(id);
      if (base::random().below(4) != 0) continue;
      for (int i = 0; i < 2; ++i) {
        base::mainExecutor()->postAfter(base::Millis(base::random().below(1500)),
                                        [id] { xpRESTfulSDK::stopTask(id); });
      }
    }
  }

  void taskEnded(const std::string& taskID) {
    EXPECT_TRUE(tasks_.contains(taskID));
    EXPECT_TRUE(ended_.insert(taskID).second) << "ended twice";
  }

  void taskUploaded(const std::string& taskID) {
    const std::string& name = tasks_.at(taskID);
    const auto sha1 = base::fromHex(testFiles().at(name).sha.back());
    EXPECT_TRUE(content_.read(*sha1) == testFiles().at(name).bytes) << "reported, but not there";
    EXPECT_TRUE(accepted_.contains(name)) << "the account knows nothing of it";
    uploaded_.insert(name);
  }

  service::ContentRights rights() {
    return {.upload = [this](const std::string& key) -> std::optional<service::Upload> {
              const auto file = testFiles().find(key);
              if (file == testFiles().end()) return std::nullopt;
              return service::Upload{7, *base::fromHex(file->second.sha.back()),
                                     static_cast<int64_t>(file->second.bytes.size()),
                                     accepted_.contains(key)};
            },
            .finishUpload =
                [this](const std::string& key, std::string_view) {
                  accepted_.insert(key);
                  return true;
                }};
  }

  const base::testing::TempFolder folder_;
  service::Content content_{folder_.path(), rights()};
  base::Simulation machine_;
  const unsigned faults_;
  std::map<std::string, std::string> tasks_;  // of this start, to their files
  std::set<std::string> ended_;
  std::set<std::string> uploaded_;
  std::set<std::string> accepted_;
};

TEST(UploadSimulation, WhatIsReportedAsUploadedLiesWholeAtTheService) {
  testFiles();
  base::testing::forSeeds(40, [](uint64_t seed) { Storm(seed, seed % 4 == 0 ? 0 : 30).run(); });
}

}  // namespace
