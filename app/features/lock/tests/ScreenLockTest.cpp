#include "app/features/lock/screen/ScreenLock.h"

#include "app/features/lock/SecuritySettingTableViewController.h"
#include "app/features/lock/screen/ZVFingerprintLockViewController.h"
#include "app/features/lock/testing/PinTyping.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/testing/AppTest.h"
#include "platform/events/FingerprintSensor.h"

namespace {

using lock::testing::tapDigits;

class ScreenLockTest : public app::testing::AppTest {
 protected:
  void openList() {
    phone.show<SecuritySettingTableViewController>();
    driver.waitFor("屏幕锁");
  }
  void openGate() {
    openList();
    driver.tap("屏幕锁");
    driver.waitFor("忘记密码");
  }
  void type(const QString& pin) { lock::testing::typePin(driver, pin); }
  void setPin(const QString& pin) {
    phone.run([&] { lock::storePin(pin); });
  }
  bool pinIs(const QString& pin) {
    return phone.get([&] { return lock::isRightPin(pin); });
  }
  bool usesFingerprint() {
    return phone.get(ZVFingerprintLockViewController::isOpenFingerprintLock);
  }
  CloudSettingManager& settings() { return *CloudSettingManager::sharedManager(); }
};

TEST_F(ScreenLockTest, SetsAPinThatIsTypedTwice) {
  openList();
  EXPECT_FALSE(driver.sees("独立密码")) << "a chat-app account has none";
  driver.tap("屏幕锁");
  type("0007");
  driver.waitFor("请再次输入密码");
  type("0008");
  driver.waitFor("密码输入不一致,请重新输入");
  EXPECT_FALSE(phone.get(lock::hasPin));
  driver.wait(0.5);
  tapDigits(driver, "0007");
  driver.waitFor("请再次输入密码");
  EXPECT_FALSE(driver.sees("密码输入不一致,请重新输入")) << "it would cover the next question";
  type("0008");

  driver.wait(3);
  driver.tap("清除");  // nothing to clear
  tapDigits(driver, "009");
  driver.tap("清除");
  phone.screenshot("set-pin");
  tapDigits(driver, "075");  // the fifth digit is one too many
  type("0007");
  driver.waitFor("现在你可以直接使用指纹锁啦~");
  // printf 700100_0007 | sha1sum
  EXPECT_EQ(phone.get([&] { return settings().screenLockStr(); }),
            "60d5674ce64b1cbfcc28ebf7527d5a585177733a");

  driver.tap("是");
  driver.waitFor("开启成功");
  EXPECT_TRUE(driver.sees("已开启"));
  EXPECT_TRUE(usesFingerprint());
}

TEST_F(ScreenLockTest, OffersNoFingerprintWithoutASensor) {
  phone.run([] { platform::FingerprintSensor::shared().setHasEnrolledFinger(false); });
  openList();
  driver.tap("屏幕锁");
  type("1234");
  type("1234");
  driver.waitFor("已开启");

  driver.settle();
  driver.tap("屏幕锁");
  type("1234");
  driver.waitFor("关闭屏幕锁");
  EXPECT_FALSE(driver.sees("指纹锁"));
}

TEST_F(ScreenLockTest, ChangesThePinAndTurnsItOffBehindTheGate) {
  setPin("1111");
  phone.run([&] { settings().setScreenLockEnterAppVerifyCount(2); });
  openGate();
  EXPECT_FALSE(driver.sees("关闭屏幕锁"));
  phone.screenshot("gate");
  type("2222");
  driver.waitFor("密码错误,您还可以尝试4次");
  driver.wait(0.5);
  EXPECT_FALSE(driver.isEnabled("1")) << "the failure look outlasts the reset";
  type("1111");
  driver.waitFor("指纹锁");
  EXPECT_EQ(phone.get([&] { return settings().screenLockModifyVerifyCount(); }), 0);
  EXPECT_EQ(phone.get([&] { return settings().screenLockEnterAppVerifyCount(); }), 2);

  driver.tap(QPointF(335, driver.frameOf("指纹锁").center().y()));
  EXPECT_TRUE(usesFingerprint());
  driver.wait(3);
  phone.screenshot("manage-lock");

  driver.tap("修改屏幕锁");
  type("3333");
  type("3334");
  driver.waitFor("密码输入不一致 ，请重新输入");
  EXPECT_TRUE(pinIs("1111"));
  type("3333");
  driver.wait(3);
  phone.screenshot("change-pin");
  type("3333");
  driver.waitFor("密码修改成功");
  EXPECT_TRUE(pinIs("3333"));

  driver.settle();
  driver.tap("关闭屏幕锁");
  driver.waitFor("是否需要关闭屏幕锁");
  driver.tap("确定");
  driver.waitFor("已关闭");
  EXPECT_TRUE(driver.sees("未开启"));
  EXPECT_FALSE(phone.get(lock::hasPin));
}

TEST_F(ScreenLockTest, TheGateGivesFiveTriesAcrossRestarts) {
  setPin("1111");
  for (const char* const answer :
       {"密码错误,您还可以尝试4次", "密码错误,您还可以尝试3次", "密码错误,您还可以尝试2次",
        "您还可以尝试最后一次解锁,若依然错误，将退出登录", "您已输入错误密码5次，将退出登录"}) {
    openGate();
    type("2222");
    driver.waitFor(answer);
    phone.restart();
  }
  openList();
  driver.tap("屏幕锁");
  driver.waitFor("您已输入错误密码5次，将退出登录");
  driver.tap("确定");
  ASSERT_TRUE(driver.waitUntil([&] { return !phone.isSignedIn(); }));

  phone.signIn(phone.user());
  EXPECT_FALSE(phone.get(lock::hasPin));
  EXPECT_FALSE(phone.get([&] { return settings().screenLockLimitReached(); }));
}

}  // namespace
