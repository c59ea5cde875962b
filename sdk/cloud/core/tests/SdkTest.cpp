#include "sdk/cloud/core/xpZelvarSDK.h"

#include <gtest/gtest.h>

#include "base/Process.h"
#include "base/Simulation.h"
#include "base/testing/TempFolder.h"
#include "sdk/cloud/files/testing/CloudPhone.h"

namespace {

using namespace std::chrono_literals;

/// Signs in, learns the root directory and lists it: the way to a folder on the screen.
TEST(Sdk, LeadsFromTheAccountToAFolderAndForgetsBothAtLogout) {
  const base::testing::TempFolder folder;
  base::Simulation machine(1);
  const auto phone = machine.start("phone");
  std::unique_ptr<service::Cloud> cloud;
  std::shared_ptr<cloud::testing::CloudPhone> context;
  std::vector<std::string> seen;

  const auto openRoot = [&] {
    const auto sdk = base::shared<xpZelvarSDK>();
    sdk->fetchUserInfo([&, sdk](const auto& user, xpZelvarDataFrom, int code) {
      if (code != 0) return seen.push_back("code " + std::to_string(code));
      seen.push_back(user->nickname);
      sdk->fetchDirFileList(user->mainkey, [&](const cloud::DirList& dirs, const cloud::FileList&,
                                               bool finished, xpZelvarDataFrom, int) {
        if (finished) seen.push_back(std::to_string(dirs->size()));
      });
    });
  };

  machine.call(phone, [&] {
    cloud = std::make_unique<service::Cloud>(folder / "cloud");
    cloud->addUser(1, "Ada");
    cloud->addUser(2, "Ben");
    context = std::make_shared<cloud::testing::CloudPhone>(*cloud, folder / "cache");
    base::shared<xpZelvarSDK>()->registerContext(context);
    context->uin = 1;
    openRoot();
  });
  machine.run();
  machine.call(phone, [&] {
    const auto sdk = base::shared<xpZelvarSDK>();
    EXPECT_EQ(sdk->getContext(), context);
    openRoot();  // nobody will hear of this
    context->uin = 0;
    sdk->reset();
    context->uin = 2;
    openRoot();
  });
  machine.run();
  EXPECT_EQ(seen, (std::vector<std::string>{"Ada", "0", "Ben", "0"}));
}

}  // namespace
