#include "app/account/reports/ZVBackupSizeManager.h"
#include "app/backup/reminders/ZVLocalNotificationCenter.h"
#include "app/shell/tests/ShellTest.h"
#include "platform/foundation/Dates.h"

namespace app::testing {
namespace {

using Reminder = ShellTest;

TEST_F(Reminder, ToFreeSpaceOpensTheCleanerWhenItIsTapped) {
  onPhone([](auto& app) {
    app.enterBackground();
    ZVBackupSizeManager::addUploadImageSize(1000);
    ZVLocalNotificationCenter::scheduleLocalNotificationType(ZVReminder::cleanSpace, "free space",
                                                             platform::now());
  });
  const auto isSeriesScheduled = [] {
    return ZVLocalNotificationCenter::isExistLocalNotificationOfTpye(ZVReminder::inactive);
  };
  EXPECT_TRUE(phone->get(isSeriesScheduled));
  onPhone([](auto&) { platform::LocalNotifications::shared()->open(0); });
  driver().waitFor("清理已备份照片");
  EXPECT_EQ(phone->get(ZVBackupSizeManager::uploadImageSize), 0);
  EXPECT_FALSE(phone->get(isSeriesScheduled));
}

}  // namespace
}  // namespace app::testing
