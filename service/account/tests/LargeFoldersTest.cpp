#include "base/Wait.h"
#include "base/testing/QuietLog.h"
#include "base/testing/Seeds.h"
#include "sdk/cloud/protocol/account.pb.h"
#include "service/account/tests/CloudTest.h"

namespace service {
namespace {

constexpr int kFolders = 3;
constexpr int kFilesInFolder = 400;
constexpr int kFiles = kFolders * kFilesInFolder;

/// Some phones of one user throw a large folder away, restore and erase it at the same time. The
/// cloud may be killed meanwhile.
class Quarrel {
 public:
  explicit Quarrel(uint64_t seed) : machine_(seed) {
    start();
    machine_.call(program_, [this] {
      CloudCaller user(*cloud_, 1);
      root_ = user.root();
      trip_ = user.makeFolder(root_, "trip");
      for (int folder = 0; folder < kFolders; ++folder) {
        const std::string key = user.makeFolder(trip_, std::to_string(folder));
        for (int file = 0; file < kFilesInFolder; ++file)
          user.addFile(key, std::to_string(file) + ".jpg", "photo");
      }
    });
  }
  ~Quarrel() {
    machine_.call(program_, [this] { cloud_.reset(); });
  }

  void run() {
    constexpr int kPhones = 3;
    int left = kPhones;
    machine_.call(program_, [&] {
      for (int phone = 0; phone < kPhones; ++phone) {
        base::globalExecutor()->post([&] {
          CloudCaller user(*cloud_, 1);
          for (int step = 0; step < 4; ++step) {
            base::pause(base::Millis(machine_.random().below(8)));
            act(user);
          }
          --left;
        });
      }
    });
    if (machine_.random().below(2) == 0) {
      machine_.runFor(base::Millis(machine_.random().below(30)));
      machine_.kill(program_);
      cloud_.reset();
      start();
    } else {
      ASSERT_TRUE(machine_.runUntil([&] { return left == 0; }, 1min));
    }
    machine_.call(program_, [this] { check(); });
  }

 private:
  void start() {
    program_ = machine_.start("cloud");
    machine_.call(program_, [this] { cloud_ = std::make_unique<Cloud>(folder_.path()); });
  }

  void act(CloudCaller& user) {
    switch (machine_.random().below(9)) {
      case 0: {
        zelvar::DiskRecycleDirFileClearMsgReq erase;
        erase.add_dirs()->set_dirkey(trip_);
        user.ask<zelvar::DiskRecycleDirFileClearMsgRsp>(2710, erase);
        break;
      }
      case 1:
      case 2:
      case 3:
      case 4:
        restore(user);
        break;
      default: {
        zelvar::DiskDirFileBatchDeleteExMsgReq remove;
        remove.add_dirs()->set_dirkey(trip_);
        remove.mutable_dirs(0)->set_parent_dirkey(root_);
        user.ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, remove);
      }
    }
  }

  void restore(CloudCaller& user) {
    zelvar::DiskRecycleDirFileBatchRestoreMsgReq request;
    request.add_dirs()->set_dirkey(trip_);
    user.ask<zelvar::DiskRecycleDirFileBatchRestoreMsgRsp>(2708, request);
  }

  /// All is in the folder, or in the bin, or gone.
  void check() {
    CloudCaller user(*cloud_, 1);
    zelvar::DiskRecycleListMsgReq list;
    list.set_count(10);
    if (user.ask<zelvar::DiskRecycleListMsgRsp>(2702, list).dirs_size() > 0) {
      EXPECT_EQ(photos(user), 0);
      restore(user);
    }
    const auto info =
        user.ask<zelvar::DiskUserInfoGetMsgRsp>(2201, zelvar::DiskUserInfoGetMsgReq());
    const int files = info.used_space() == 0 ? 0 : kFiles;
    EXPECT_EQ(info.used_space(), files * std::string("photo").size());
    EXPECT_EQ(photos(user), files);
    EXPECT_EQ(user.ask<zelvar::DiskRecycleListMsgRsp>(2702, list).dirs_size(), 0);
  }

  static int photos(CloudCaller& user) {
    zelvar::LibInfoListGetMsgReq request;
    request.set_file_type(static_cast<int>(FileKind::picture));
    request.set_load_type(1);
    for (int count = 0;;) {
      const auto page = user.ask<zelvar::LibInfoListGetMsgRsp>(26113, request);
      count += page.files_size();
      if (page.finish_flag() != 0) return count;
      request.set_local_version(page.server_version());
    }
  }

  const base::testing::TempFolder folder_;
  base::Simulation machine_;
  base::Simulation::Program program_;
  std::unique_ptr<Cloud> cloud_;
  std::string root_;
  std::string trip_;
};

TEST(LargeFolders, AreWholeWhereverPhonesAndAKillLeaveThem) {
  const base::testing::QuietLog quiet;
  base::testing::forSeeds(20, [](uint64_t seed) { Quarrel(seed).run(); });
}

}  // namespace
}  // namespace service
