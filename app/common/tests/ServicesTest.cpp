#include <gtest/gtest.h>

#include <thread>

#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/device/ZVUtil.h"
#include "app/common/files/CloudRWLock.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/settings/CommonSources.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "base/Simulation.h"
#include "base/testing/TempFolder.h"
#include "platform/events/Application.h"
#include "platform/foundation/files/Folders.h"
#include "platform/net/NetworkFacts.h"

namespace {

using namespace std::chrono_literals;
using platform::DeviceFacts;
using platform::NetworkFacts;

/// A phone of its own for each test, under a clock that jumps.
class ServicesTest : public ::testing::Test {
 protected:
  ServicesTest() {
    onMain([&] { platform::setRootFolder(QString::fromStdString(folder_.path().string())); });
  }
  void onMain(base::Block block) { machine_.call(phone_, std::move(block)); }

  base::testing::TempFolder folder_;
  base::Simulation machine_{1};
  base::Simulation::Program phone_ = machine_.start("phone");
};

TEST_F(ServicesTest, EachUserHasSettingsOfHisOwn) {
  onMain([&] {
    using Defaults = CloudUserDefaultsUtils;
    Defaults::setUserObject("nobody's", "k");
    EXPECT_EQ(Defaults::objectForKey("0_k"), "nobody's");
    CommonSources::setCurrentUin(10001);
    Defaults::setUserInteger(7, "k");
    CommonSources::setCurrentUin(10002);
    EXPECT_EQ(Defaults::integerForUserKey("k"), 0);
    CommonSources::setCurrentUin(10001);
    EXPECT_EQ(Defaults::integerForUserKey("k"), 7);
    Defaults::setUserObject({}, "k");
    EXPECT_FALSE(Defaults::objectForUserKey("k").isValid());
    EXPECT_EQ(Defaults::suffixVersionKey("abc"), "abc10.3");
    EXPECT_TRUE(Defaults::suffixVersionKey("").isNull());
  });
}

TEST_F(ServicesTest, ErrorTextsComeFromTheErrorItsCodeOrTheCaller) {
  onMain([] {
    EXPECT_EQ(cloudErrorDesc({"any", 1029, " \n", {}}), "单个文件大小超过限制");
    EXPECT_EQ(cloudErrorDesc({"any", 1029, " own ", {}}), "own");
    EXPECT_EQ(cloudErrorDesc({}, "fallback"), "fallback");
    ZelvarErrorMessage::setErrorMessge("文件太大", 1029);
    ZelvarErrorMessage::setErrorMessge("", 1029);
    EXPECT_EQ(cloudErrorWithCodeDesc(1029).text, "文件太大");
    EXPECT_EQ(cloudErrorDesc({"any", 1019, {}, {}}), "目录不存在，或您已无法访问");
    ZelvarErrorMessage::setErrorMessge("目录已移走", 1019);
    EXPECT_EQ(cloudErrorDesc({"any", 1019, {}, {}}), "目录已移走");
    EXPECT_TRUE(cloudErrorWithCodeDesc(99999).text.isNull());
    EXPECT_TRUE(ZelvarErrorMessage::isErrorAboutLimit({"any", 1127, {}, {}}));
    EXPECT_FALSE(ZelvarErrorMessage::isErrorAboutLimit({"any", 1028, {}, {}}));
  });
}

TEST_F(ServicesTest, AnnouncesEachChangeOfTheNetworkOnce) {
  QStringList changes;
  std::unique_ptr<platform::Observer> observer;
  onMain([&] {
    observer = std::make_unique<platform::Observer>();
    observer->observe(kCloudNetworkStatusChange, [&](const platform::Notification& note) {
      EXPECT_TRUE(platform::isMainThread());
      changes << note.value(kOldNetworkType).toString() + note.value(kNewNetworkType).toString();
    });
    EXPECT_EQ(CloudDeviceManager::sharedManager()->netStatus(), 0);
  });
  machine_.runFor(10s);
  onMain([] {
    EXPECT_EQ(CloudNetworkUtils::getNetType(), 1u);
    EXPECT_EQ(CloudNetworkUtils::getIspType(), 4u);
    NetworkFacts::set({.status = NetworkFacts::cellular,
                       .radio = "Edge",
                       .countryCode = "460",
                       .networkCode = "11"});
  });
  machine_.runFor(10s);
  onMain([] {
    EXPECT_EQ(CloudNetworkUtils::currentNetworkTypeDescription(), "2G");
    EXPECT_EQ(CloudNetworkUtils::networkType(), 2u);
    EXPECT_EQ(CloudNetworkUtils::getIspType(), 3u);
    NetworkFacts::set({.status = NetworkFacts::none});
  });
  machine_.runFor(10s);
  onMain([&] {
    EXPECT_EQ(CloudDeviceManager::sharedManager()->netIspType(), 3u) << "kept";
    EXPECT_EQ(CloudNetworkUtils::getIspType(), 0u);
    EXPECT_EQ(CloudNetworkUtils::currentNetworkTypeDescription(), "无网络");
    observer.reset();
  });
  EXPECT_EQ(changes, QStringList({"02", "21", "10"}));
}

TEST_F(ServicesTest, TheClientNamesItselfTheSameWayEverywhere) {
  onMain([] {
    DeviceFacts device;
    device.model = "iPad2,4";
    device.isPad = true;
    DeviceFacts::set(device);
    const auto manager = CloudDeviceManager::sharedManager();
    EXPECT_EQ(manager->platform, "iPad 2 (WiFi)");
    EXPECT_EQ(manager->deviceFullInfo, "10.3-iPad 2 (WiFi)");
    EXPECT_EQ(CloudDeviceManager::appDisplayVersion(), "3.9.1(1)");
    EXPECT_EQ(CloudDeviceManager::appUserAgent(), "Zelvar (iOS; v:3.9; b:1)");
    EXPECT_EQ(ZVUtil::getPUV(), "V1_IPD_ZV_3.9.1_1_DEB_appstore");
    EXPECT_EQ(ZVUtil::getDeviceInfo(),
              "m=iPad2,4&o=iOS/10.3&display=750*1334&pid=com.marvane.zelvar&ifa=" +
                  platform::deviceIdentifier() + "&j=0");
    EXPECT_EQ(manager->deviceID, platform::deviceIdentifier());
    EXPECT_EQ(ZVUtil::getMacAddress().size(), 17);
    device.systemVersion = "9.3.2";
    device.model = "iPhone9,1";
    DeviceFacts::set(device);
    EXPECT_NEAR(ZVUtil::systemVersion(), 9.32, 1e-9);
    EXPECT_EQ(ZVUtil::deviceType(), 21);
    EXPECT_EQ(ZVUtil::getDevicePlatform(), "iPhone9,1");
    EXPECT_EQ(fitScreenH(100), 117);
  });
}

TEST(CloudRWLock, AWriterWaitsForReadersAndLetsNoNewOneIn) {
  CloudRWLock lock;
  lock.lockRead();
  lock.lockRead();
  EXPECT_FALSE(lock.tryLockWrite());
  std::thread writer([&] {
    lock.lockWrite();
    EXPECT_EQ(lock.lockCount(), LOCK_FLAG_WRITE);
    lock.unLockWrite();
  });
  while (lock.lockCount() != LOCK_FLAG_WRITE + 2) std::this_thread::yield();
  EXPECT_FALSE(lock.tryLockRead());
  lock.unLockRead();
  lock.unLockRead();
  writer.join();
  EXPECT_TRUE(lock.tryLockWrite());
}

}  // namespace
