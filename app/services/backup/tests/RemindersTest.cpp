#include <gtest/gtest.h>

#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/settings/ConfigKeys.h"
#include "app/services/account/reports/ZVBackupSizeManager.h"
#include "app/services/backup/reminders/ReminderRules.h"
#include "app/services/backup/reminders/ZVLocalNotificationCenter.h"
#include "app/services/backup/reminders/ZVLocalPushManager.h"
#include "app/services/backup/testing/BackupPhone.h"
#include "base/testing/QuietLog.h"
#include "platform/events/Application.h"

using namespace app::testing;
using namespace std::chrono_literals;
using platform::Application;
using platform::LocalNotifications;

namespace {

class Reminders : public ::testing::Test {
 protected:
  void leave() {
    phone.run([] {
      Application::shared()->enterBackground();
      ZVLocalPushManager::enterBackGround();
    });
  }
  /// What the phone shows after the time.
  QStringList shownAfter(base::Millis time) {
    world.machine.runFor(time);
    QStringList texts;
    phone.run([&] {
      for (const auto& each : LocalNotifications::shared()->delivered()) texts << each.alertBody;
    });
    return texts;
  }

  const base::testing::QuietLog quiet;
  World world;
  BackupPhone backup{world};
  Phone& phone = backup.phone;
};

TEST_F(Reminders, BatchesInTheBackgroundEndInOneNoticeUnlessTheUserComesBack) {
  backup.switchBackupOn();
  leave();
  for (const int count : {2, 1, 3}) {
    backup.addPhotos(count);
    EXPECT_EQ(shownAfter(15min), QStringList());
  }
  const QStringList notice{"6张新照片已帮您备份至Zelvar"};
  EXPECT_EQ(shownAfter(16min), notice);

  // The clock is set back while a notice waits: it neither waits for a year nor forgets photos.
  backup.addPhotos(1);
  EXPECT_EQ(shownAfter(15min), notice);
  world.machine.setWallMs(world.machine.clock().wallMs() - 365 * 86'400'000LL);
  backup.addPhotos(1);
  const QStringList notices{notice[0], "2张新照片已帮您备份至Zelvar"};
  EXPECT_EQ(shownAfter(80min), notices);

  backup.add();
  backup.settle();
  phone.run(ZVLocalPushManager::enterForeGround);
  EXPECT_EQ(shownAfter(61min), notices);
}

TEST_F(Reminders, PhotosThatAreNotBackedUpAreMentionedOnceInTheInterval) {
  const auto remind = [&] {
    backup.settle();
    phone.run([] {
      CloudUserDefaultsUtils::setObject("1|5|7|3", kUserDefaultsUnbackupPushInfo);
      ZVLocalPushManager::showUnbackupPush();
    });
    return shownAfter(1s);
  };
  const int64_t now = world.machine.clock().wallSeconds();
  backup.addFile("old.jpg", "0", now - 8 * 86'400);
  backup.addFile("a.jpg", "1", now - 1);
  backup.addFile("b.jpg", "2", now - 2);
  leave();
  EXPECT_EQ(remind(), QStringList());
  backup.addFile("c.jpg", "3", now - 3);
  EXPECT_EQ(remind(), QStringList{"您有4张新增照片，备份到Zelvar，永不丢失。"});
  EXPECT_EQ(remind().size(), 1);
  world.machine.setWallMs((now + 2 * 86'400) * 1000);
  EXPECT_EQ(remind().size(), 2);
}

TEST_F(Reminders, TheOfferToFreeSpaceNamesWhatTheCleanerWouldDelete) {
  backup.addFile("large.jpg", std::string(1'572'864, 'p'), 1'600'000'000);
  backup.add(BackupPhone::Kind::video, 1'000'000);
  backup.switchBackupOn();
  backup.settle();
  phone.run([] { ZVBackupSizeManager::addUploadImageSize(600 << 20); });
  leave();
  EXPECT_EQ(shownAfter(11s), QStringList{"清理本地已备份照片，可节省1.5M空间"});
  leave();
  EXPECT_EQ(shownAfter(11s).size(), 1);

  world.machine.setWallMs(world.machine.clock().wallMs() - 365 * 86'400'000LL);
  leave();
  EXPECT_EQ(shownAfter(11s).size(), 2) << "the clock had been wrong";
}

TEST_F(Reminders, TheInactivitySeriesOutlivesTheProcess) {
  leave();
  phone.kill();
  world.machine.runFor(23 * 24h);
  phone.start();
  phone.run([] { LocalNotifications::shared()->deliverDue(); });
  EXPECT_EQ(shownAfter(1s).size(), 2);
  const auto isScheduled = [] {
    return ZVLocalNotificationCenter::isExistLocalNotificationOfTpye(ZVReminder::inactive);
  };
  EXPECT_TRUE(phone.get(isScheduled));
  phone.run(ZVLocalPushManager::enterForeGround);
  EXPECT_FALSE(phone.get(isScheduled));
}

TEST(ReminderRules, FallBackFieldByField) {
  const ReminderRules rules("3|x", "", "3|x|10");
  EXPECT_EQ(rules.unbackupPushIntervalDay, 3);
  EXPECT_EQ(rules.unbackupPhotosAlertCount, 100);
  EXPECT_EQ(rules.unuseAlertInterval, (std::vector<int64_t>{3, 30, 10}));
  const std::tuple<int64_t, int64_t, bool> mebibytes[] = {
      {600, 2048, true}, {200, 500, true}, {200, 2048, false}, {100, 500, false}};
  for (const auto& [backedUp, free, isWorth] : mebibytes) {
    EXPECT_EQ(rules.isWorthCleaning(backedUp << 20, free << 20), isWorth)
        << backedUp << ' ' << free;
  }
}

}  // namespace
