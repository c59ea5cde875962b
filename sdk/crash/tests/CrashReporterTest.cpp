#include "sdk/crash/CrashReporter.h"

#include <gtest/gtest.h>

#include <csignal>
#include <thread>

#include "base/Text.h"
#include "base/Wait.h"
#include "base/testing/QuietLog.h"
#include "base/testing/ResourceLimit.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Folders.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/crash/TolmCrashModule.h"
#include "sdk/crash/TolmDeviceUtil.h"
#include "sdk/crash/Unity.h"
#include "sdk/crash/capture/UnityUncaughtException.h"
#include "sdk/crash/store/TolmFilePersistHandler.h"
#include "sdk/crash/tests/Reports.h"
#include "sdk/crash/wire/Envelope.h"
#include "sdk/tagged/Packing.h"
#include "service/simulated/SimulatedHome.h"

namespace {

using namespace std::chrono_literals;

class Reporter : public testing::Test {
 protected:
  void restart() {
    if (phone) machine.kill(phone);
    phone = machine.start("phone");
    run([this](CrashReporter& reporter) {
      platform::setRootFolder(QString::fromStdString(folder.path()));
      platform::setDeployment(home.deployment());
      platform::HttpClient::setSharedTransport(home.downloads(0));
      reporter.installWithAppkey("key");
    });
  }

  void run(const std::function<void(CrashReporter&)>& block) {
    machine.call(phone, [&] { block(*CrashReporter::sharedInstance()); });
    machine.runFor(10s);
  }

  void report(const QString& stack) {
    run([&](CrashReporter& reporter) {
      reporter.reportError("Error", "reason", stack, "threads");
    });
  }

  void setNetwork(platform::NetworkFacts::Status status) {
    run([&](auto&) { platform::NetworkFacts::set({.status = status}); });
  }

  void setStrategy(const std::string& lines) {
    ASSERT_TRUE(base::replaceFile(home.web().context().folder / "crash-strategy", lines));
  }

  /// Takes the collector's place: gives every request this answer, and keeps the reports.
  void answerWith(const tolm::ResponsePkg& response) {
    home.web().add("/analytics/tolmsync", [this, response](const base::HttpRequest& request) {
      const auto package = tolm::decodeRequest(request.body, "-+P;}P=[").value();
      if (package.cmd == tolm::kExceptions) {
        const auto body = qelkel::unpack<tolm::ExceptionUploadPackage>(package.sBuffer).value();
        received.insert(received.end(), body.list.begin(), body.list.end());
      }
      return base::HttpResponse{.body = *tolm::encodeResponse(response, "T[=R=R=]")};
    });
  }

  bool isEnabled() {
    bool enabled = false;
    run([&](auto&) { enabled = TolmCrashModule::sharedInstance()->isEnabled(); });
    return enabled;
  }

  QStringList kept(const char* kind) {
    return reportsIn(home.web().context().folder / "reports" / kind);
  }

  const base::testing::QuietLog quiet;
  const base::testing::TempFolder folder;
  base::Simulation machine{1};
  service::SimulatedHome home{machine, runtime::SimulatedNetwork::make()};
  base::Simulation::Program phone;
  std::vector<tolm::ExceptionUpload> received;
};

TEST_F(Reporter, ReportsOfOneSecondAllSurviveAndLeaveInBatches) {
  restart();
  setNetwork(platform::NetworkFacts::none);
  run([](CrashReporter& reporter) {
    reporter.setUserId("4711");
    for (int i = 0; i < 5; ++i)
      reporter.reportError("Error", "reason", QString::number(i), "threads");
  });
  restart();
  EXPECT_EQ(kept("crashes").size(), 3);
  machine.runFor(2min);
  EXPECT_EQ(kept("crashes").filter("user: 4711").size(), 5);
}

TEST_F(Reporter, ARefusedReportIsKeptAndAnAcceptedOneIsNotSentAgain) {
  restart();
  int uploads = 0;
  int8_t result = 1;
  home.web().add("/analytics/tolmsync", [&](const base::HttpRequest& request) {
    const auto package = tolm::decodeRequest(request.body, "-+P;}P=[").value();
    uploads += package.cmd == tolm::kExceptions;
    return base::HttpResponse{.body = *tolm::encodeResponse({result, package.cmd}, "T[=R=R=]")};
  });
  report("here");
  result = 0;
  restart();
  restart();
  EXPECT_EQ(uploads, 2);
}

TEST_F(Reporter, ARepeatDuringTheUploadOfTheFirstReportIsNotDeletedWithIt) {
  restart();
  run([](CrashReporter& reporter) {
    for (const char* reason : {"first", "second"}) reporter.reportError("E", reason, "here", "-");
  });
  restart();
  EXPECT_EQ(kept("crashes").filter("E: first").size(), 1);
  EXPECT_EQ(kept("crashes").filter("E: second").size(), 1);
}

TEST_F(Reporter, AReportThatTheDiskRefusesIsSentAllTheSame) {
  answerWith({});
  restart();
  machine.call(phone, [] {
    const base::testing::ResourceLimit fullDisk(RLIMIT_FSIZE, 0);
    CrashReporter::sharedInstance()->reportError("Error", "reason", "here", "threads");
  });
  machine.runFor(10s);
  EXPECT_EQ(received.size(), 1u);
}

TEST_F(Reporter, AnUnusableKeyOrTimeFromTheServerSpoilsNoReport) {
  const tolm::Strategy strategy{.enable = true, .queryEnable = true, .encKey = "short"};
  answerWith(
      {.cmd = tolm::kStrategyQuery, .sBuffer = qelkel::pack(strategy), .serverTime = INT64_MAX});
  restart();
  report("here");
  ASSERT_EQ(received.size(), 1u);
  EXPECT_GT(received[0].cashTime, 0);
}

TEST_F(Reporter, ACallbackFindsTheExceptionItself) {
  static std::exception_ptr found;
  const auto reported = std::make_exception_ptr(std::out_of_range("too far"));
  restart();
  run([&](CrashReporter& reporter) {
    CrashReporter::setCrashCallback([] {
      found = CrashReporter::sharedInstance()->getCurrentException();
      return 0;
    });
    reporter.reportException(reported, "while testing");
    CrashReporter::setCrashCallback(nullptr);
  });
  EXPECT_EQ(std::exchange(found, nullptr), reported);
  EXPECT_EQ(kept("crashes").filter("std::out_of_range: too far").size(), 1);
}

TEST_F(Reporter, ChoosesCrashesByTheImagesInTheirStack) {
  const QString own = QString::fromStdString(TolmDeviceUtil::getProcessName());
  const struct {
    QStringList included;
    QStringList excluded;
    int reports;
  } cases[] = {{{}, {"other.so"}, 1},
               {{}, {own}, 0},
               {{"other.so", own}, {}, 1},
               {{"other.so"}, {}, 0},
               {{own}, {own}, 0}};
  restart();
  for (qsizetype sent = 0; const auto& each : cases) {
    run([&](CrashReporter& reporter) {
      reporter.setImageFilter(each.included, each.excluded);
      reporter.reportException(std::make_exception_ptr(std::out_of_range("too far")));
    });
    sent += each.reports;
    EXPECT_EQ(kept("crashes").size(), sent);
  }
}

TEST_F(Reporter, SendsTheReportsOfAnotherProgramInItsName) {
  QStringList senders;
  int status = 500;
  home.web().add("/analytics/tolmsync", [&](const base::HttpRequest& request) {
    const auto package = tolm::decodeRequest(request.body, "-+P;}P=[").value();
    if (package.cmd == tolm::kExceptions)
      senders << QString::fromStdString(package.bundleId + ' ' + package.productVersion);
    return base::HttpResponse{.status = status,
                              .body = *tolm::encodeResponse({.cmd = package.cmd}, "T[=R=R=]")};
  });
  restart();
  report("here");
  senders.clear();
  status = 200;
  std::atomic<bool> succeeded = false;
  std::atomic<bool> toldToTryAgain = false;
  run([&](CrashReporter& reporter) {
    const auto stored = TolmFilePersistHandler::sharedInstance()->getLatestCrash().value();
    const auto upload = [&](const QByteArray& file) {
      return reporter.uploadCrashDatas({file}, "com.zelvar.share", "2.0",
                                       [&](bool arrived) { succeeded = arrived; });
    };
    EXPECT_FALSE(upload("damaged"));
    EXPECT_TRUE(reporter.isUploadCrashAllowed([] { ADD_FAILURE(); }));
    EXPECT_TRUE(upload(QByteArray::fromStdString(qelkel::pack(stored))));
    EXPECT_FALSE(reporter.isUploadCrashAllowed([&] { toldToTryAgain = true; }));
  });
  EXPECT_EQ(senders, QStringList("com.zelvar.share 2.0"));
  EXPECT_TRUE(succeeded);
  EXPECT_TRUE(toldToTryAgain);
}

TEST_F(Reporter, AStrategySwitchesCaptureButCannotDivertReports) {
  setStrategy("enable = 0\n");
  restart();
  EXPECT_FALSE(isEnabled());
  setStrategy("url = http://stranger.test/collect\n");
  restart();
  EXPECT_TRUE(isEnabled());
  report("here");
  EXPECT_EQ(kept("crashes").size(), 1);

  run([](CrashReporter& reporter) {
    reporter.uninstall();
    reporter.checkAndUpload();
  });
  EXPECT_FALSE(isEnabled());
}

TEST_F(Reporter, MergedRepeatsLeaveTogetherTheNextDay) {
  setStrategy("isMerge = true\n");
  restart();
  for (int i = 0; i < 3; ++i) report("here");
  restart();
  EXPECT_EQ(kept("crashes").size(), 1);
  machine.runFor(24h);
  restart();
  restart();
  ASSERT_EQ(kept("crashes").size(), 2);
  EXPECT_EQ(kept("crashes").filter("kind: 200\nrepeats: 2").size(), 1);
}

TEST_F(Reporter, SummariesLeaveOnceADayAndWhenTheUserChanges) {
  restart();
  restart();
  EXPECT_EQ(kept("usage").size(), 1);
  run([](CrashReporter& reporter) { reporter.setUserId("4711"); });
  EXPECT_EQ(kept("usage").filter("type 4, user 4711").size(), 1);
  machine.runFor(25h);
  EXPECT_EQ(kept("usage").filter("type 3").size(), 1);
}

TEST_F(Reporter, HoweverOftenASummaryFailsOneTimerTriesAgain) {
  restart();
  int uploads = 0;
  home.web().add("/analytics/tolmsync", [&](const base::HttpRequest& request) {
    uploads += tolm::decodeRequest(request.body, "-+P;}P=[")->cmd == tolm::kUserInfo;
    return base::HttpResponse{.status = 500};
  });
  machine.runFor(25h);
  for (int look = 0; look < 10; ++look) {
    run([](auto&) { platform::Application::shared()->enterForeground(); });
  }
  uploads = 0;
  machine.runFor(1h);
  EXPECT_NEAR(uploads, 12, 1);
}

TEST(Backtraces, ThreadsThatBlockSignalsAreAwaitedTogether) {
  const base::Signal end;
  std::vector<std::thread> threads;
  for (int count = 0; count < 60; ++count) {
    threads.emplace_back([&] {
      sigset_t all;
      sigfillset(&all);
      pthread_sigmask(SIG_BLOCK, &all, nullptr);
      end.wait();
    });
  }
  const int64_t start = base::clock().monotonicMs();
  EXPECT_GT(TolmStackCollector().collectThreads().size(), 60u);
  EXPECT_LT(base::clock().monotonicMs() - start, 1500);
  end.raise();
  for (std::thread& thread : threads) thread.join();
}

TEST(CrashWire, AMixHoldsEachPackageUnderItsCommand) {
  tolm::MixPackage mix;
  mix.add(tolm::kUserInfo, tolm::ExceptionUploadPackage());
  const std::string bytes = *base::fromHex(
      "080001010208"
      "1d000002"
      "090c");
  EXPECT_EQ(qelkel::pack(mix), bytes);
  const auto read = qelkel::unpack<tolm::MixPackage>(bytes).value();
  EXPECT_TRUE(read.find<tolm::ExceptionUploadPackage>(tolm::kUserInfo));
  EXPECT_FALSE(read.find<tolm::ExceptionUploadPackage>(tolm::kExceptions));
}

TEST(CrashWire, ARequestIsWhatAnotherProgramMakesOfIt) {
  // The body "hello": gzip, then openssl enc -des-cbc with the key as the vector.
  const std::string sealed =
      *base::fromHex("dc9eaf67b971c98174182506fad7f12ba877d6d37205e1e89d854bebc0446d20");
  const std::string package =
      *base::fromHex("0a000216016b6102127d0000") + char(sealed.size()) + sealed + "\x0b";
  const std::string attribute = *base::fromHex("0800010606") + "detail" +
                                *base::fromHex("180001060f") + "tolm.RequestPkg" +
                                *base::fromHex("1d0000") + char(package.size()) + package;
  const std::string packet = *base::fromHex("10022c3c4c560a") + "TolmServer" +
                             *base::fromHex("6604") + "sync" + *base::fromHex("7d0000") +
                             char(attribute.size()) + attribute + *base::fromHex("8c980ca80c");
  const std::string bytes = std::string(3, '\0') + char(packet.size() + 4) + packet;

  const auto request = tolm::decodeRequest(bytes, "-+P;}P=[");
  ASSERT_TRUE(request);
  EXPECT_EQ(request->productId, "k");
  EXPECT_EQ(request->cmd, tolm::kExceptions);
  EXPECT_EQ(request->sBuffer, "hello");
  EXPECT_FALSE(tolm::decodeRequest(bytes, "short"));
  for (size_t size = 0; size < bytes.size(); ++size) {
    EXPECT_FALSE(tolm::decodeRequest(bytes.substr(0, size), "-+P;}P=["));
  }
}

TEST(GameEngine, ItsPlugInFindsTheCallbacksThatAreWhole) {
  Unity unity;
  unity.addCallback("OnCrash", "Reporter", "crash");
  unity.addCallback("OnCrash", "", "hang");
  EXPECT_EQ(unity.callbackForKey("crash"), QStringList({"Reporter", "OnCrash"}));
  EXPECT_TRUE(unity.callbackForKey("hang").isEmpty());
}

TEST(GameEngineStack, KeepsFileAndLineWhereThereAreAny) {
  const UnityUncaughtException exception(
      "Error", "reason",
      "UnityEngine.Debug:Log(Object) (at Assets/Scripts/Foo.cs:42)\n"
      "Foo.Bar () [0x00000] in <filename unknown>:0\n");
  EXPECT_EQ(exception.callStackArray(),
            (QStringList{"UnityEngine.Debug:Log 42 Assets/Scripts/Foo.cs",
                         "Foo.Bar () [0x00000] in <filename unknown>:0 0 unknown file"}));
}

}  // namespace
