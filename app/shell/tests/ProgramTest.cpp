#include <gmock/gmock.h>

#include <QProcess>
#include <csignal>

#include "base/Files.h"
#include "base/Wait.h"
#include "base/testing/ResourceLimit.h"
#include "base/testing/TempFolder.h"

namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

/// The programs zelvar and zelvar-cloud, as ./run starts them, but without a display.
class Program : public testing::Test {
 protected:
  void startCloud() {
    cloud.start(ZELVAR_CLOUD, {path("cloud"), "--empty"});
    ASSERT_TRUE(says(cloud, "The cloud listens"));
  }
  void start(QProcess& app) {
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("QT_QPA_PLATFORM", "offscreen");
    environment.insert("ASAN_OPTIONS", "handle_segv=0:use_sigaltstack=0:detect_leaks=0");
    app.setProcessEnvironment(environment);
    app.setProcessChannelMode(QProcess::MergedChannels);
    app.start(ZELVAR_APP, {"--settings", path("cloud/deployment"), "--phone", path("phone")});
  }
  static bool says(QProcess& program, const char* text) {
    QByteArray output;
    while (!output.contains(text) && program.waitForReadyRead(60'000)) output += program.readAll();
    return output.contains(text);
  }
  static int exitCodeAfter(int signal, QProcess& program) {
    ::kill(static_cast<pid_t>(program.processId()), signal);
    const bool hasExited =
        program.waitForFinished(60'000) && program.exitStatus() == QProcess::NormalExit;
    return hasExited ? program.exitCode() : -1;
  }
  /// The first file below the folder that gets to hold the text.
  std::string awaitFileWith(const char* below, const char* text) {
    std::string found;
    const auto look = [&] {
      std::error_code error;
      std::filesystem::recursive_directory_iterator entry(folder / below, error);
      for (; !error && entry != end(entry); entry.increment(error)) {
        if (entry->path().extension() != ".log" && entry->path().extension() != ".txt") continue;
        found = base::readFile(entry->path()).value_or("");
        if (found.find(text) != std::string::npos) return true;
      }
      return false;
    };
    return base::wait(look, 60s) ? found : "";
  }
  QString path(const char* name) const { return QString::fromStdString(folder / name); }

  void TearDown() override {
    for (QProcess* const program : {&app, &second, &cloud}) {
      program->kill();
      program->waitForFinished();
    }
  }

  base::testing::TempFolder folder;
  QProcess cloud;
  QProcess app;
  QProcess second;
};

TEST_F(Program, ReportsACrashWithItsTrailOfScreens) {
  startCloud();
  start(app);
  ASSERT_NE(awaitFileWith("phone", "QuickLoginViewController viewWillAppear"), "");
  ASSERT_NE(awaitFileWith("cloud/reports/usage", "type"), "");
  EXPECT_EQ(exitCodeAfter(SIGSEGV, app), -1);

  const std::string report = awaitFileWith("cloud/reports/crashes", "SIGSEGV");
  EXPECT_THAT(report, HasSubstr("|LaunchPage|"));
  EXPECT_THAT(report, HasSubstr("|QuickLoginViewController"));
}

TEST_F(Program, StartsOnAFullDisk) {
  startCloud();
  ASSERT_EQ(exitCodeAfter(SIGTERM, cloud), 0);
  {
    const base::testing::ResourceLimit full(RLIMIT_FSIZE, 0);
    start(app);
  }
  EXPECT_TRUE(says(app, "No cloud answers"));
}

TEST_F(Program, TellsOfAStoppedCloudAndOfASecondStartAndEndsInOrder) {
  startCloud();
  ASSERT_EQ(exitCodeAfter(SIGTERM, cloud), 0);
  start(app);
  EXPECT_TRUE(says(app, "No cloud answers"));

  start(second);
  EXPECT_TRUE(says(second, "is running already"));
  EXPECT_EQ(exitCodeAfter(SIGINT, app), 0);
  EXPECT_NE(awaitFileWith("phone", "applicationWillTerminate"), "");
}

TEST_F(Program, TellsOfMissingSettings) {
  start(app);
  EXPECT_TRUE(says(app, "There are no settings"));
  EXPECT_EQ(exitCodeAfter(SIGTERM, app), 1);
}

}  // namespace
