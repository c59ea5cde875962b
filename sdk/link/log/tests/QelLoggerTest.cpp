#include "sdk/link/log/QelLogger.h"

#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/stat.h>

#include "base/Files.h"
#include "base/Simulation.h"
#include "base/Wait.h"
#include "base/testing/TempFolder.h"
#include "sdk/link/wire/QelLog.h"

namespace fs = std::filesystem;

namespace {

constexpr int64_t kMorning = 1'714'554'900'000;  // 2024-05-01 09:15 UTC

std::vector<std::string> namesIn(const fs::path& folder) {
  std::vector<std::string> names;
  for (const auto& entry : fs::recursive_directory_iterator(folder)) {
    if (entry.is_regular_file()) names.push_back(entry.path().lexically_relative(folder).string());
  }
  std::sort(names.begin(), names.end());
  return names;
}

/// Runs the steps in a program whose clock stands at the morning of 2024-05-01.
class QelLoggerTest : public ::testing::Test {
 protected:
  QelLoggerTest() {
    ::setenv("TZ", "UTC", 1);
    ::tzset();  // the test program has asked for the time before
    machine_.setWallMs(kMorning);
  }

  void run(const std::function<void(QelLogger&)>& steps) {
    machine_.call(program_, [&] {
      const auto logger = std::make_shared<QelLogger>();
      logger->setLogPath(folder_.path().string());
      steps(*logger);
    });
  }
  std::string read(const std::string& name) {
    return base::readFile(folder_ / name).value_or("(missing)");
  }

  const base::testing::TempFolder folder_;
  base::Simulation machine_{1};
  const base::Simulation::Program program_ = machine_.start("phone");
};

TEST_F(QelLoggerTest, WritesEachHourAndEachLargeFileAnew) {
  run([&](QelLogger& logger) {
    logger.log(3, "first\n");
    logger.log(4, "too detailed\n");
    EXPECT_TRUE(namesIn(folder_.path()).empty()) << "nobody waits for the disk";
    base::pause(std::chrono::seconds(11));
    EXPECT_EQ(read("2024-05-01/09.log"), "[2024-05-01 09:15:00.000]first\n");

    for (int i = 0; i < 30; ++i) logger.log(0, std::string(10'000, 'x') + "\n");
    logger.flush();
    logger.log(0, "next file\n");
    logger.flush();
    base::pause(std::chrono::minutes(50));
    logger.log(0, "next hour\n");
    logger.flush();
  });
  EXPECT_EQ(namesIn(folder_.path()),
            (std::vector<std::string>{"2024-05-01/09.log", "2024-05-01/09.log.0001",
                                      "2024-05-01/10.log"}));
  EXPECT_NE(read("2024-05-01/09.log.0001").find("next file"), std::string::npos);

  // A restart goes on in the newest file.
  run([&](QelLogger& logger) {
    logger.log(0, "again\n");
    logger.flush();
  });
  EXPECT_NE(read("2024-05-01/10.log").find("again"), std::string::npos);
}

TEST_F(QelLoggerTest, ForgetsOldDaysAndClearsOnRequest) {
  for (const char* day : {"2024-04-22", "2024-04-23", "2024-04-24", "2024-04-30"}) {
    ASSERT_TRUE(base::replaceFile(folder_ / day / "09.log", day));
  }
  run([&](QelLogger& logger) {
    logger.log(0, "today\n");
    logger.flush();
    logger.willEnterForeground();
    logger.flush();
    EXPECT_EQ(
        namesIn(folder_.path()),
        (std::vector<std::string>{"2024-04-24/09.log", "2024-04-30/09.log", "2024-05-01/09.log"}));
    EXPECT_EQ(logger.showAllLogFileName().size(), 2u);

    logger.clearCurLog();
    logger.log(0, "afterwards\n");
    logger.flush();
    EXPECT_EQ(read("2024-05-01/09.log"), "[2024-05-01 09:15:00.000]afterwards\n");
    EXPECT_FALSE(fs::exists(folder_ / "2024-04-30"));
  });
}

TEST_F(QelLoggerTest, ForgetsOldDaysInAWindowThatIsNeverLeft) {
  for (const char* day : {"2024-04-23", "2024-04-24"}) {
    ASSERT_TRUE(base::replaceFile(folder_ / day / "09.log", day));
  }
  run([&](QelLogger& logger) {
    logger.log(0, "the start\n");
    logger.flush();
    EXPECT_FALSE(fs::exists(folder_ / "2024-04-23"));
    EXPECT_TRUE(fs::exists(folder_ / "2024-04-24"));
    base::pause(std::chrono::hours(24));
    logger.log(0, "the next day\n");
    logger.flush();
    EXPECT_FALSE(fs::exists(folder_ / "2024-04-24"));
  });
}

TEST_F(QelLoggerTest, GoesOnWhenSomebodyEmptiesTheCaches) {
  run([&](QelLogger& logger) {
    logger.log(0, "before\n");
    logger.flush();
    fs::remove_all(folder_ / "2024-05-01");
    logger.log(0, "afterwards\n");
    logger.flush();
  });
  EXPECT_EQ(read("2024-05-01/09.log"), "[2024-05-01 09:15:00.000]afterwards\n");
}

TEST_F(QelLoggerTest, KeepsTheDayBelowItsLimit) {
  for (const char* hour : {"01.log", "02.log", "03.log"}) {
    ASSERT_TRUE(base::replaceFile(folder_ / "2024-05-01" / hour, std::string(1000, 'x')));
  }
  run([&](QelLogger& logger) {
    logger.setMaxDayFileSize(2500);
    logger.log(0, "line\n");
    base::pause(std::chrono::seconds(11));
  });
  EXPECT_EQ(
      namesIn(folder_.path()),
      (std::vector<std::string>{"2024-05-01/02.log", "2024-05-01/03.log", "2024-05-01/09.log"}));
}

TEST_F(QelLoggerTest, MergesWhatWasWrittenInATimeAndElseTheNewest) {
  const auto touch = [&](const char* name, int64_t seconds) {
    ASSERT_TRUE(base::replaceFile(folder_ / name, name));
    const timespec time{seconds, 0};
    const timespec both[] = {time, time};
    ASSERT_EQ(::utimensat(AT_FDCWD, (folder_ / name).c_str(), both, 0), 0);
  };
  const int64_t noon = 1'714'478'400;  // 2024-04-30 12:00 UTC
  touch("2024-04-30/11.log", noon);
  touch("2024-04-30/18.log", noon + 6 * 3600);
  const auto merged = [&](int64_t begin, int64_t end) {
    std::string content;
    run([&](QelLogger& logger) {
      logger.setLogLevel(0);  // or it would write today's log about the merge
      base::Signal done;
      logger.logData(begin, end, [&](std::optional<qel::LogFiles::Merged> file) {
        if (file) content = base::readFile(file->path).value_or("");
        done.raise();
      });
      done.wait();
    });
    return content;
  };
  const std::string root = folder_.path().string();
  const std::string second = "read file:" + root + "/2024-04-30/18.log, size:17\n2024-04-30/18.log";
  const std::string first = "read file:" + root + "/2024-04-30/11.log, size:17\n2024-04-30/11.log";
  EXPECT_EQ(merged(noon, noon + 7 * 3600), first + second);
  EXPECT_EQ(merged(noon - 3000, noon - 2400), first) << "minutes in the middle of a file";
  EXPECT_EQ(merged(noon + 3600, noon + 7 * 3600), second);
  EXPECT_EQ(merged(noon + 24 * 3600, noon + 25 * 3600), second) << "better an old log than none";
}

TEST(QelLogger, TakesTheLinesOfEveryLayer) {
  const base::testing::TempFolder folder;
  const auto logger = std::make_shared<QelLogger>();
  std::vector<std::string> lines;
  logger->setLogCallback([&](const std::string& line, QelLogLevel) {
    lines.push_back(line.substr(line.find(']') + 1));
  });
  logger->takeAllLines();
  base::logInfo("Upload", "from the app");
  qelInfo()("from the %s", "link");
  base::setLogHook(nullptr);
  base::setLogLevel(base::LogLevel::warning);
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_TRUE(lines[0].starts_with("[QelLoggerTest.cpp:") &&
              lines[0].ends_with("[M:Upload]from the app\n"))
      << lines[0];
  EXPECT_TRUE(lines[1].starts_with("[Q:][QelLoggerTest:") &&
              lines[1].ends_with("[TestBody]:from the link\n"))
      << lines[1];
}

}  // namespace
