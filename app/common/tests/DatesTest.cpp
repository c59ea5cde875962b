#include <gtest/gtest.h>

#include "app/common/text/CloudDateFormatUtils.h"
#include "base/Simulation.h"
#include "platform/foundation/DeviceFacts.h"

namespace {

using Dates = CloudDateFormatUtils;

/// It is Friday, 1 January 2016, 00:30 in Hong Kong, and the phone is there.
class DatesTest : public ::testing::Test {
 protected:
  void run(base::Block block, const char* zone = "Asia/Hong_Kong") {
    machine_.setWallMs(now_.toMSecsSinceEpoch());
    machine_.call(machine_.start("phone"), [&] {
      platform::DeviceFacts device;
      device.timeZone = QTimeZone(zone);
      platform::DeviceFacts::set(device);
      block();
    });
  }
  static double unix(const QDateTime& date) {
    return static_cast<double>(date.toMSecsSinceEpoch()) / 1000;
  }

  const QDateTime now_ = QDateTime::fromString("2015-12-31T16:30:00Z", Qt::ISODate);
  base::Simulation machine_{1};
};

TEST_F(DatesTest, DaysNearTodayAreCalledByName) {
  run([&] {
    EXPECT_EQ(Dates::formatedDateDescription(now_), "今天 00:30");
    EXPECT_EQ(Dates::formatedDateDescription(now_.addSecs(-3600)), "昨天 23:30");
    EXPECT_EQ(Dates::formatedDateDescription(now_.addDays(-2)), "2015-12-30 00:30");

    EXPECT_EQ(Dates::formatedDateStrDescription("2016-01-01 00:10:20"), "今天 00:10");
    EXPECT_EQ(Dates::formatedDateStrDescription("2015-12-31 23:10:20"), "2015-12-31 23:10");
    EXPECT_EQ(Dates::formatedDateStrDescription("2016-03-02 23:10:20"), "03-02 23:10");
    EXPECT_EQ(Dates::formatedDateStrDescription("2016-01-01 00:1"), "2016-01-01 00:1");

    EXPECT_EQ(Dates::fullyFormatedChineseYearDate(unix(now_)), "今天");
    EXPECT_EQ(Dates::fullyFormatedChineseYearDate(unix(now_.addDays(-1))), "昨天");
    EXPECT_EQ(Dates::fullyFormatedChineseYearDate(unix(now_.addDays(1))), "明天");
    EXPECT_EQ(Dates::fullyFormatedChineseYearDate(unix(now_.addDays(40))), "2月10日");
    EXPECT_EQ(Dates::fullyFormatedChineseYearDate(unix(now_.addDays(-2))), "2015年12月30日");
    EXPECT_EQ(Dates::formatedChineseSortedDate(unix(now_)), "01月01日");
    EXPECT_EQ(Dates::formatedChineseSortedDate(unix(now_.addDays(-1))), "2015年12月31日");
  });
}

TEST_F(DatesTest, TextsFollowTheClockOfThePhone) {
  const struct {
    const char* zone;
    const char* text;
    const char* relative;
    const char* day;
  } cases[] = {{"Europe/Berlin", "12-31 17:30", "今天 17:30", "12月31日"},
               {"America/Los_Angeles", "12-31 08:30", "今天 08:30", "12月31日"},
               {"Asia/Shanghai", "01-01 00:30", "今天 00:30", "01月01日"}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.zone);
    run(
        [&] {
          EXPECT_EQ(Dates::getDateString(now_, "MM-dd HH:mm"), each.text);
          EXPECT_EQ(Dates::formatedDateDescription(now_), each.relative);
          EXPECT_EQ(Dates::formatedChineseSortedDate(unix(now_)), each.day);
          EXPECT_EQ(Dates::getDateFromServerString("2016-01-01 00:30:00"), now_);
        },
        each.zone);
  }
}

TEST_F(DatesTest, WeeksRunFromMonday) {
  run([&] {
    EXPECT_EQ(Dates::getWeekdayDescending(now_, "MM-dd HH"),
              QStringList({"01-01 00", "12-31 00", "12-30 00", "12-29 00", "12-28 00"}));
    EXPECT_EQ(Dates::getWeekMondayString(now_.addDays(2), "MM-dd"), "12-28");
    EXPECT_EQ(Dates::getWeekMondayString(now_.addDays(3), "MM-dd"), "01-04");
    EXPECT_EQ(Dates::getYesterdayString(now_, "yyyy-MM-dd HH:mm"), "2015-12-31 00:30");
    EXPECT_EQ(Dates::todayDate(now_), now_.addSecs(-30 * 60));
    EXPECT_EQ(Dates::thisWeekDate(now_), now_.addDays(-7).addSecs(-30 * 60));
  });
}

TEST_F(DatesTest, ParsesCountsAndSurvivesWhatIsMissing) {
  run([&] {
    const QString format = "yyyy-MM-dd HH:mm:ss";
    EXPECT_EQ(Dates::getDateFromString("2016-01-01 00:30:00.123", format), now_);
    EXPECT_FALSE(Dates::getDateFromString("2016-01-01 00:30:0", format).isValid());
    EXPECT_TRUE(Dates::getDateString({}, format).isNull());
    EXPECT_TRUE(Dates::getDateString(now_, {}).isNull());
    EXPECT_TRUE(Dates::dateStringAccurateToSeconds({}).isNull());
    EXPECT_FALSE(Dates::isThisYearDate({}));
    EXPECT_EQ(Dates::minuteCountFrom(now_.addSecs(-90)), -1);
    EXPECT_EQ(Dates::dayCountFrom(now_.addDays(3)), 3);
  });
}

TEST(Durations, AreClockTexts) {
  const std::pair<int64_t, const char*> cases[] = {{-5, "0:00"},           {999, "0:00"},
                                                   {59'999, "0:59"},       {3'599'999, "59:59"},
                                                   {3'600'000, "1:00:00"}, {3'909'000, "1:05:09"}};
  for (const auto& [milliseconds, text] : cases) {
    EXPECT_EQ(Dates::formatedWithLongTime(milliseconds), text);
  }
}

}  // namespace
