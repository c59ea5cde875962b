#include <gtest/gtest.h>

#include <atomic>

#include "base/Process.h"
#include "base/Wait.h"
#include "base/testing/TempFolder.h"
#include "sdk/cloud/files/testing/CloudPhone.h"
#include "sdk/cloud/files/xpCloudDirBiz.h"
#include "sdk/cloud/files/xpCloudFileBiz.h"
#include "sdk/cloud/protocol/Envelope.h"
#include "sdk/cloud/protocol/account.pb.h"

namespace cloud::testing {
namespace {

using namespace std::chrono_literals;

/// On real threads, for the thread sanitizer: everybody asks for everything at once, and asks again
/// from inside the callbacks.
TEST(Threads, AskAllAtOnceWithoutMeetingInADeadlock) {
  const base::testing::TempFolder folder;
  service::Cloud cloud(folder / "cloud");
  cloud.addUser(1, "Ada");
  const auto phone = std::make_shared<CloudPhone>(cloud, folder / "cache");
  phone->uin = 1;
  phone->slowest = 5ms;
  registerContext(phone);
  const auto tree = base::shared<xpCloudDirBiz>();

  zelvar::DiskUserInfoGetMsgRsp account;
  unpackResponse(cloud
                     .answer(1, "zelvar.disk_get.2201",
                             *packRequest(nullptr, 2201, zelvar::DiskUserInfoGetMsgReq()))
                     .body,
                 2201, account);
  const Dirkey root = {account.root_dirkey()};

  constexpr int kCallers = 8;
  std::atomic<int> finished = 0;
  const auto list = [&](const std::function<void()>& then) {
    tree->fetchDirFileList(
        root, [&, then](const DirList&, const FileList&, bool last, xpZelvarDataFrom, int code) {
          if (!last) return;
          EXPECT_EQ(code, 0);
          then();
        });
  };
  for (int i = 0; i < kCallers; ++i) {
    base::globalExecutor()->post([&, i] {
      tree->createDir(root, "dir " + std::to_string(i),
                      [&](const DirPtr&, int) { list([&] { list([&] { ++finished; }); }); });
      tree->fetchDirFileListRecursively(
          root, [&](auto&&, auto&&, auto&&, bool last, auto&&...) { finished += last ? 1 : 0; });
      base::shared<xpCloudFileBiz>()->fetchFileListRecursively(
          24, 0, [&](auto&&, auto&&, bool, bool last, auto&&...) { finished += last ? 1 : 0; });
    });
  }
  EXPECT_TRUE(base::wait([&] { return finished == 3 * kCallers; }, 60s));

  std::atomic<size_t> dirs = 0;
  std::atomic<bool> ended = false;
  tree->fetchDirFileList(
      root, [&](const DirList& found, const FileList&, bool last, xpZelvarDataFrom, int) {
        if (last) {
          dirs = found->size();
          ended = true;
        }
      });
  EXPECT_TRUE(base::wait([&] { return ended.load(); }, 60s));
  EXPECT_EQ(dirs, kCallers);
  registerContext(nullptr);
}

}  // namespace
}  // namespace cloud::testing
