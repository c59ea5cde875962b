#include <gtest/gtest.h>
#include <sys/wait.h>

#include <QProcess>
#include <QRegularExpression>
#include <QTcpServer>
#include <csignal>

#include "base/testing/TempFolder.h"
#include "platform/foundation/testing/MainLoop.h"
#include "sdk/crash/tests/Reports.h"
#include "service/home/HomeCloud.h"

namespace {

using platform::testing::runUntil;

/// A child process beside a real cloud.
class RealCrash : public testing::Test {
 protected:
  void start(const QString& fate, bool isOnline) {
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("ASAN_OPTIONS",
                       "handle_segv=0:handle_sigbus=0:handle_sigfpe=0:use_sigaltstack=0:"
                       "detect_leaks=0:abort_on_error=1:symbolize=0");
    victim.setProcessEnvironment(environment);
    const auto settings = isOnline ? service::HomeCloud::deploymentPath(folder / "cloud") : "none";
    startWith(settings, fate);
  }
  void startWith(const std::filesystem::path& deployment, const QString& fate) {
    victim.start(VICTIM, {QString::fromStdString(folder / "phone"), deployment.c_str(), fate});
    ASSERT_TRUE(victim.waitForReadyRead());
  }

  /// The signal that has ended it.
  int die(const QString& fate, bool isOnline) {
    start(fate, isOnline);
    EXPECT_TRUE(victim.waitForFinished(60'000));
    EXPECT_EQ(victim.exitStatus(), QProcess::CrashExit);
    return victim.exitCode();
  }

  QStringList reports() const { return reportsIn(folder / "cloud/reports/crashes"); }

  bool phoneHoldsReports() const {
    const auto names =
        platform::files::list(QString::fromStdString(folder / "phone/home/Documents/.tolm"));
    return !names.filter(QRegularExpression("^.crash_\\d")).isEmpty();
  }

  void TearDown() override {
    victim.kill();
    victim.waitForFinished();
  }

  const base::testing::TempFolder folder;
  service::HomeCloud cloud{folder / "cloud"};
  QProcess victim;
};

struct Fate {
  QString name;
  int signal;
  const char* firstLine;
};

class EachCrash : public RealCrash, public testing::WithParamInterface<Fate> {};

TEST_P(EachCrash, EndsByItsOwnSignalAndTheNextStartDeliversOneReport) {
  EXPECT_EQ(die(GetParam().name, false), GetParam().signal);
  ASSERT_TRUE(phoneHoldsReports());
  start("idle", true);
  EXPECT_TRUE(victim.readLine().contains("after a crash"));
  ASSERT_TRUE(runUntil([&] { return !phoneHoldsReports(); }));
  ASSERT_EQ(reports().size(), 1);
  EXPECT_TRUE(reports().first().startsWith(GetParam().firstLine))
      << qPrintable(reports().first().left(200));
}

Fate raised(int signal, const char* name) {
  return {QString::number(signal), signal, name};
}

INSTANTIATE_TEST_SUITE_P(
    , EachCrash,
    testing::Values(raised(SIGABRT, "SIGABRT"), raised(SIGBUS, "SIGBUS"), raised(SIGFPE, "SIGFPE"),
                    raised(SIGILL, "SIGILL"), raised(SIGSEGV, "SIGSEGV"),
                    raised(SIGTRAP, "SIGTRAP"), raised(SIGPIPE, "SIGPIPE"),
                    raised(SIGSYS, "SIGSYS"), Fate{"thread", SIGSEGV, "SIGSEGV: SEGV_MAPERR"},
                    Fate{"throw", SIGABRT, "std::out_of_range(SIGABRT): too far"},
                    Fate{"overflow", SIGSEGV, "SIGSEGV"}, Fate{"heap", SIGABRT, "SIGABRT"},
                    Fate{"stack", SIGSEGV, "SIGSEGV"}, Fate{"lock", SIGSEGV, "SIGSEGV"},
                    Fate{"twice", SIGSEGV, "SIGSEGV"}, Fate{"switch", SIGSEGV, "SIGSEGV"}),
    [](const auto& info) { return info.param.name.toStdString(); });

TEST_F(RealCrash, IsSentAtOnceAndItsAddressesNameTheFunction) {
  die("null", true);
  start("idle", true);  // on a very busy machine the crash's own upload may run out of time
  ASSERT_TRUE(runUntil([&] { return !phoneHoldsReports(); }));
  ASSERT_EQ(reports().size(), 1);
  const QString report = reports().first();
  EXPECT_TRUE(report.contains("attachDatas: |First|Second"));
  EXPECT_TRUE(report.contains("name: crash-reporter"));

  const auto hexIn = [&](const char* pattern) {
    return QRegularExpression(pattern).match(report).captured(1).toULongLong(nullptr, 16);
  };
  const auto offset =
      hexIn(R"(\n0 +crash-victim +0x(\w+))") - hexIn(R"(\n0x(\w+) - \w+ crash-victim)");
  QProcess lookUp;
  lookUp.start("addr2line", {"-f", "-e", VICTIM, QString::number(offset, 16)});
  ASSERT_TRUE(lookUp.waitForFinished());
  EXPECT_TRUE(lookUp.readAllStandardOutput().contains("writeNowhere"));
}

TEST_F(RealCrash, OnlyTheNextRunHearsOfACrash) {
  die("null", false);
  for (const bool isNext : {true, false}) {
    start("idle", false);
    EXPECT_EQ(victim.readLine().contains("after a crash"), isNext);
    victim.kill();
    victim.waitForFinished();
  }
}

TEST_F(RealCrash, AnIgnoredBrokenPipeLeavesCaptureOn) {
  EXPECT_EQ(die("pipe", false), SIGSEGV);
  start("idle", true);
  EXPECT_TRUE(
      runUntil([&] { return reports().filter(QRegularExpression("^SIGSEGV")).size() == 1; }));
}

TEST_F(RealCrash, AnIgnoredBrokenPipeDoesNotWaitForASilentServer) {
  QTcpServer silent;
  ASSERT_TRUE(silent.listen(QHostAddress::LocalHost));
  base::Deployment settings = cloud.deployment();
  settings.setText("crash.url", "https://127.0.0.1:" + std::to_string(silent.serverPort()));
  ASSERT_TRUE(settings.save(folder / "settings"));
  startWith(folder / "settings", "pipe");
  QByteArray said;
  while (!said.contains("survived") && victim.waitForReadyRead()) said += victim.readAll();
  const qsizetype at = said.indexOf("after ");
  ASSERT_GE(at, 0);
  EXPECT_LT(said.mid(at + 6).split(' ')[0].toInt(), 5000);
}

TEST_F(RealCrash, ABlockedMainThreadGivesAHangReport) {
  ASSERT_TRUE(base::replaceFile(folder / "cloud/crash-strategy", "B3 = 500\n"));
  start("hang", true);
  ASSERT_TRUE(runUntil([&] { return !reports().isEmpty(); }, base::Millis(60'000)));
  EXPECT_TRUE(reports().first().startsWith("NotSmoothFrameException"));
  EXPECT_TRUE(reports().first().section("==", 0, 0).contains("pause + "));
}

}  // namespace
