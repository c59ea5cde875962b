// The script ./run, with stand-ins for what it builds and starts.
#include <gtest/gtest.h>

#include <QProcess>

#include "base/Files.h"
#include "base/Wait.h"
#include "base/testing/TempFolder.h"

namespace service {
namespace {

using namespace std::chrono_literals;
namespace fs = std::filesystem;

class Run : public ::testing::Test {
 protected:
  Run() {
    fs::create_directory(folder / "tools");
    for (const char* const script : {"run", "tools/make-folder"}) {
      fs::copy(fs::path(ZELVAR_ROOT) / script, folder / script);
    }
    standIn("tools/build", "exit 0");
    standIn("build/release/service/zelvar-cloud", R"(
      trap 'rm "$1/runs"; exit' TERM
      touch "$1/runs"
      for second in $(seq 60); do sleep 1; done)");
    standIn("build/release/app/shell/zelvar", "exit 0");
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("DISPLAY", "none");
    environment.remove("ZELVAR_HOME");
    run.setProcessEnvironment(environment);
  }

  void standIn(const char* program, const std::string& script) const {
    EXPECT_TRUE(base::replaceFile(folder / program, "#!/bin/sh\n" + script + "\n"));
    fs::permissions(folder / program, fs::perms::owner_all);
  }
  void start() { run.start(QString::fromStdString(folder / "run"), QStringList()); }

  const base::testing::TempFolder folder;
  QProcess run;
};

TEST_F(Run, EndsACloudThatIsStillStarting) {
  start();
  const auto cloudRuns = [&] { return fs::exists(folder / "home-dev/cloud/runs"); };
  ASSERT_TRUE(base::wait(cloudRuns, 60s));
  do {
    run.terminate();  // as somebody in a hurry does
  } while (!run.waitForFinished(20));
  EXPECT_FALSE(cloudRuns());
}

/// Somebody has started a cloud by hand, and the file of an earlier run names another program.
TEST_F(Run, EndsNoProgramThatItHasNotStarted) {
  QProcess stranger;
  stranger.start("sleep", {"60"});
  ASSERT_TRUE(stranger.waitForStarted());
  const auto write = [&](const char* file, const std::string& text) {
    EXPECT_TRUE(base::replaceFile(folder / "home-dev" / file, text));
  };
  write("cloud.pid", std::to_string(stranger.processId()) + "\n");
  write("cloud.log", "The cloud listens\n");
  write("cloud/deployment", "");
  write("cloud/sample-password", "");
  standIn("build/release/service/zelvar-cloud", "echo another cloud is running; exit 1");
  start();
  EXPECT_TRUE(run.waitForFinished(60'000));
  EXPECT_FALSE(stranger.waitForFinished(500));
  stranger.kill();
  stranger.waitForFinished();
}

}  // namespace
}  // namespace service
