#include <gtest/gtest.h>

#include <QRegularExpression>
#include <QTimeZone>

#include "app/common/device/DeviceEx.h"
#include "app/common/files/Coding.h"
#include "app/common/files/PhotoTool.h"
#include "app/common/text/UWCategory.h"
#include "base/Files.h"
#include "base/Simulation.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/text/Dates.h"
#include "platform/keys/Keychain.h"

namespace {

TEST(Numerals, AreWrittenInChinese) {
  const std::pair<int64_t, const char*> cases[] = {{0, "零"},
                                                   {5, "五"},
                                                   {10, "一十"},
                                                   {105, "一百零五"},
                                                   {2018, "二千零一十八"},
                                                   {1'000'000, "一百万"},
                                                   {10'005, "一万零五"},
                                                   {100'000'000, "一亿"},
                                                   {100'000'001, "一亿零一"},
                                                   {1'020'000'000, "一十亿二千万"},
                                                   {-1, ""}};
  for (const auto& [number, words] : cases) EXPECT_EQ(stringByArebic(number).toStdString(), words);
}

TEST(Digests, AreMissingForWhatCannotBeRead) {
  const base::testing::TempFolder folder;
  ASSERT_TRUE(base::replaceFile(folder / "abc", "abc"));
  EXPECT_EQ(SHADataFromFilePath((folder / "abc").c_str()).toHex(),
            "a9993e364706816aba3e25717850c26c9cd0d89d");
  EXPECT_TRUE(SHADataFromFilePath(folder.path().c_str()).isNull()) << "opens, but cannot be read";
}

TEST(PhotoDates, GrowLongerAsTheyAge) {
  base::Simulation machine(1);
  const auto phone = machine.start("phone");
  QDateTime taken;
  const auto textAfterDays = [&](int days) {
    QString text;
    machine.setWallMs(taken.addDays(days).toMSecsSinceEpoch());
    machine.call(phone, [&] { text = chineseTimeString(taken); });
    return text.toStdString();
  };
  machine.call(phone, [&] { taken = QDateTime({2016, 7, 5}, {9, 5}, platform::now().timeZone()); });
  EXPECT_EQ(textAfterDays(0), "09:05");
  EXPECT_EQ(textAfterDays(1), "7月5日 09:05");
  EXPECT_EQ(textAfterDays(365), "2016年7月5日 09:05");
}

TEST(Device, ItsIdentifierOutlivesTheDefaults) {
  const base::testing::TempFolder folder;
  base::Simulation machine(1);
  machine.call(machine.start("phone"), [&] {
    platform::setRootFolder(folder.path().c_str());
    ASSERT_TRUE(platform::Keychain::shared()->replace("UUID", "too short"));
    const QString identifier = device::wifiMacAddr();
    EXPECT_TRUE(identifier.contains(QRegularExpression("^([0-9a-f]{2}-){5}[0-9a-f]{2}$")));
    ASSERT_TRUE(platform::UserDefaults::standard()->clear());
    EXPECT_EQ(device::wifiMacAddr(), identifier);
  });
}

TEST(Device, ItsAddressIsNeverTheLoopbacks) {
  EXPECT_EQ(device::formatWifiAPMac("a:1B:c:d4:e:f"), "0a-1b-0c-d4-0e-0f");
  EXPECT_TRUE(device::getCurrentIPAddress("lo").isNull());
  EXPECT_FALSE(device::getCurrentIPAddress().startsWith("127."));
}

}  // namespace
