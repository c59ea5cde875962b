#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/settings/ConfigKeys.h"
#include "app/services/account/reports/ZVBackupSizeManager.h"
#include "app/services/backup/reminders/ZVLocalNotificationCenter.h"
#include "app/shell/tests/ShellTest.h"
#include "base/Files.h"
#include "platform/events/LocalNotifications.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/text/Dates.h"
#include "samples/Photo.h"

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

TEST(ReminderInTheBackground, NamesThePhotosThatNobodyBacksUp) {
  World world;
  Phone& phone = world.addPhone(realApp());
  phone.run([] {
    using platform::photos::PhotoLibrary;
    CloudUserDefaultsUtils::setObject("1|2", kUserDefaultsUnbackupPushInfo);
    for (const int number : {1, 2}) {
      const samples::Photo photo{.number = number, .size = {200, 150}};
      const std::string folder = platform::photosFolder().toStdString();
      EXPECT_TRUE(base::replaceFile(folder + '/' + photo.fileName(), photo.jpeg()));
    }
    PhotoLibrary::shared()->setAuthorization(platform::photos::Authorization::authorized);
    PhotoLibrary::shared()->rescan();
  });
  phone.driver().wait(10);
  phone.run([] { platform::Application::shared()->enterBackground(); });
  const auto shown = [&] {
    return phone.get([] {
      QStringList texts;
      for (const auto& each : platform::LocalNotifications::shared()->delivered()) {
        texts << each.alertBody;
      }
      return texts;
    });
  };
  world.machine.runFor(std::chrono::hours(11));
  EXPECT_EQ(shown(), QStringList());
  world.machine.runFor(std::chrono::hours(2));
  EXPECT_EQ(shown(), QStringList("您有2张新增照片，备份到Zelvar，永不丢失。"));
}

}  // namespace
}  // namespace app::testing
