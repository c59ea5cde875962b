#include <gmock/gmock.h>

#include <thread>

#include "base/Files.h"
#include "base/Log.h"
#include "base/RandomSource.h"
#include "base/Simulation.h"
#include "base/Wait.h"
#include "base/net/HttpServer.h"
#include "sdk/link/config/ConfigHandler.h"
#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/log/QelLogger.h"
#include "sdk/link/login/QelLoginManager.h"
#include "sdk/link/request/QelPushManager.h"
#include "sdk/link/request/testing/TestPhone.h"
#include "sdk/link/request/testing/TransferRecorder.h"
#include "sdk/link/session/testing/AccessNetwork.h"
#include "sdk/link/session/testing/WholeLink.h"
#include "sdk/link/universal/QelUniversalSDK.h"
#include "service/access/PhoneProtocols.h"

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

const std::string kEcho = "qeltest/echo";

struct StatusEar final : QelStatusChangeCallback {
  void didQelStatusChanged(QelStatus, QelStatus now) override {
    heard.push_back(static_cast<int>(now));
    if (then) then();
  }
  std::vector<int> heard;
  std::function<void()> then;
};

AppInfo zelvar() {
  AppInfo app;
  app.appId = 1000;
  app.appType = 1;
  app.appVersion = "5.0";
  app.channel = "release";
  return app;
}

QelRequestData echo(const std::string& data, std::shared_ptr<QelRequestCallback> callback) {
  QelRequestData request;
  request.command = kEcho;
  request.data = data;
  request.callback = std::move(callback);
  request.timeout = 20s;
  request.busiBufUpFlag = request.busiBufDownFlag = true;
  return request;
}

std::shared_ptr<TestPhone> phoneOnWifi(const std::filesystem::path& documents) {
  const auto phone = std::make_shared<TestPhone>();
  phone->facts = {{"networkstatus", "5"},     {"apn", "4"},     {"wifibssid", "home"},
                  {"platform", "1"},          {"runmode", "1"}, {"deviceinfo", "a phone"},
                  {"documentpath", documents}};
  return phone;
}

/// The application's side of the link, in a simulated phone in front of the real access server.
class Universal : public testing::Test {
 protected:
  Universal() {
    base::setLogHook([](const base::LogLine&) {});
    machine.call(cloud, [this] {
      servers = std::make_unique<AccessNetwork>(network);
      servers->open("10.0.0.1");
    });
    machine.call(device, [this] {
      network->join();
      sdk = std::make_shared<QelUniversalSDK>();
      base::Deployment deployment = AccessNetwork::deployment("10.0.0.1");
      deployment.setText("log.server", "10.0.0.1:" + std::to_string(AccessNetwork::kPort));
      sdk->init(zelvar(), phone, deployment);
      sdk->setStatusChangeCallback(status);
    });
  }
  ~Universal() override {
    machine.call(device, [this] { sdk = nullptr; });
    machine.runFor(1s);
    machine.kill(device);
    machine.kill(cloud);
    base::setLogHook(nullptr);
  }

  void signIn() {
    machine.call(device, [this] {
      sdk->setLoginType(QelLoginType::Gabblo);
      sdk->connect();
      const std::string code = servers->server().authorise(AccessNetwork::kUser);
      sdk->getLoginManager()->login({{QelLoginInfoType::OAuthCode, code}}, login);
    });
    ASSERT_TRUE(machine.runUntil([this] { return login->successes == 1; }, 30s));
  }

  base::testing::TempFolder folder;
  base::Simulation machine{7};
  const std::shared_ptr<runtime::SimulatedNetwork> network = runtime::SimulatedNetwork::make();
  const base::Simulation::Program cloud = machine.start("cloud");
  const base::Simulation::Program device = machine.start("phone");
  std::unique_ptr<AccessNetwork> servers;
  const std::shared_ptr<TestPhone> phone = phoneOnWifi(folder.path());
  const std::shared_ptr<StatusEar> status = std::make_shared<StatusEar>();
  const std::shared_ptr<LoginOutcome> login = std::make_shared<LoginOutcome>();
  std::shared_ptr<QelUniversalSDK> sdk;
};

}  // namespace

TEST_F(Universal, SignsInAndAnswersARequest) {
  signIn();
  const auto outcome = std::make_shared<TransferRecorder>();
  machine.call(device, [&] { EXPECT_GT(sdk->sendRequest(echo("hello", outcome)), 0); });
  ASSERT_TRUE(machine.runUntil([&] { return outcome->successes + outcome->failures > 0; }, 30s));
  EXPECT_EQ(outcome->received, "hello");
  EXPECT_EQ(sdk->getStatus(), QelStatus::Ready);
  EXPECT_EQ(status->heard.back(), 2);
  EXPECT_EQ(status->heard.front(), 1);
}

TEST_F(Universal, ALoginHearsThatAnotherTypeTakesItsPlace) {
  for (const char* const unanswered : {"qel.loginnouin", "qel.getuid"}) {
    servers->faults().add({.kind = service::AccessFault::Kind::never, .command = unanswered});
    const int before = login->failures;
    machine.call(device, [this] {
      sdk->setLoginType(QelLoginType::Gabblo);
      sdk->connect();
      const std::string code = servers->server().authorise(AccessNetwork::kUser);
      sdk->getLoginManager()->login({{QelLoginInfoType::OAuthCode, code}}, login);
    });
    machine.runFor(5s);
    machine.call(device, [this] { sdk->setLoginType(QelLoginType::Authex); });
    EXPECT_EQ(login->failures, before + 1) << unanswered;
  }
}

TEST_F(Universal, RefusesAtOnceWhatIsNotTheApplicationsToSend) {
  const struct {
    std::string command;
    size_t size;
    bool inTestMode;
    int64_t result;
  } cases[] = {
      {"qel.login", 1, false, -101},
      {"qelcloud.bind", 1, false, -101},
      {std::string(257, 'c'), 1, false, -101},
      {kEcho, 524'289, false, -101},
      {kEcho, 1, true, -637},
  };
  for (const auto& c : cases) {
    const auto outcome = std::make_shared<TransferRecorder>();
    machine.call(device, [&] {
      sdk->setAutoTestMode(c.inTestMode);
      QelRequestData request = echo(std::string(c.size, 'x'), outcome);
      request.command = c.command;
      EXPECT_EQ(sdk->sendRequest(request), c.result);
      EXPECT_EQ(outcome->failures, 1);
    });
    EXPECT_EQ(outcome->error.sdkCode, c.result);
  }
}

TEST_F(Universal, KeepsWhatTheApplicationSaysOfItself) {
  machine.call(device, [&] {
    AppInfo change;
    change.appVersion = "5.1";
    sdk->setAppInfo(change);
    sdk->setConfigCookie("cookie");
  });
  machine.runFor(1s);
  const std::string file = base::readFile(folder / "config.xml").value();
  EXPECT_THAT(file, testing::HasSubstr("<appVersion>5.1</appVersion>"));
  EXPECT_THAT(file, testing::HasSubstr("<puv>V1_IPH_CLOUDQEL_3.0.9_1_CLOUD_A</puv>"));
  EXPECT_THAT(file, testing::HasSubstr("<configCookie>636F6F6B6965</configCookie>"));
}

TEST_F(Universal, RacesAnewAfterALongTimeInTheBackground) {
  signIn();
  const auto connectionsAfter = [&](base::Millis away, base::Millis clockChange = 0ms) {
    servers->takeConnections("10.0.0.1");
    machine.call(device, [&] { sdk->post({{"runmode", "2"}}); });
    machine.runFor(1s);
    machine.setWallMs(machine.clock().wallMs() + clockChange.count());
    machine.runFor(away);
    machine.call(device, [&] { sdk->post({{"runmode", "1"}}); });
    machine.runFor(5s);
    return servers->takeConnections("10.0.0.1");
  };
  EXPECT_EQ(connectionsAfter(60s), 0);
  EXPECT_GT(connectionsAfter(20min), 0);
  EXPECT_GT(connectionsAfter(20min, -365 * 24h), 0);
  EXPECT_EQ(sdk->getStatus(), QelStatus::Ready);
}

TEST_F(Universal, HandsOnPushesAndTheServersSettings) {
  struct Ear final : QelPushCallback, QelGetConfigCallback {
    void didReceviedData(const std::string& tag, const std::string& data) override {
      heard.push_back(tag + ":" + data);
    }
    void didRegisterSuccess() override { heard.push_back("registered"); }
    void didRegisterFail(const QelErrorInfos&) override { heard.push_back("failed"); }
    void getConfigSuccess(const std::map<std::string, qelkel::Bytes>&) override {}
    std::vector<std::string> extendDataKeys() override { return {"Mine"}; }
    std::vector<std::string> extendDataSubKeysForKey(const std::string&) override { return {"a"}; }
    void didGetConfigDataSuccess(const std::map<std::string, Section>& data) override {
      if (data.contains("Mine")) heard.push_back("a=" + data.at("Mine").at("a"));
    }
    std::vector<std::string> heard;
  };
  const auto ear = std::make_shared<Ear>();
  signIn();
  machine.call(device, [&] {
    sdk->setPushCallback(ear);
    sdk->registerRemoteNotification({}, ear);
    sdk->registerRemoteNotification({}, ear);  // one is enough
  });
  machine.runFor(5s);
  EXPECT_THAT(ear->heard, ElementsAre("registered"));
  machine.call(cloud, [&] {
    servers->server().push(AccessNetwork::kUser, "note", "changed");
    servers->server().setConfig("Mine", "a", "5");
    servers->server().setConfig("QELSettting", "HeartbeatInterval", "600");
  });
  machine.runFor(5s);
  EXPECT_EQ(ear->heard.back(), "note:changed");
  machine.call(device, [&] { sdk->getConfigAndSetCallback(ear); });
  machine.runFor(5s);
  EXPECT_EQ(ear->heard.back(), "a=5");
  machine.call(device,
               [&] { EXPECT_EQ(sdk->getConfig().lock()->commParameter.heartbeatInterval, 600); });
}

TEST_F(Universal, ChangesItsWayOnlyWhenItIsAnotherOne) {
  signIn();
  const auto reconnects = [&](const std::function<void()>& change) {
    servers->takeConnections("10.0.0.1");
    machine.call(device, change);
    machine.runFor(5s);
    return servers->takeConnections("10.0.0.1") > 0;
  };
  const std::vector<IpInfo> free = {{QelAPNType::wifi, "10.0.0.1", AccessNetwork::kPort}};
  EXPECT_FALSE(reconnects([&] { sdk->setFreeIP(free, QelAPNType::cmcc); }));
  EXPECT_TRUE(reconnects([&] { sdk->setFreeIP(free, QelAPNType::wifi); }));
  EXPECT_FALSE(reconnects([&] { sdk->setDevModeIp("", 0); }));
  EXPECT_TRUE(reconnects([&] { sdk->setDevModeIp("10.0.0.1", AccessNetwork::kPort); }));
  EXPECT_TRUE(reconnects([&] { sdk->setDevModeIp("", 0); }));
  EXPECT_FALSE(reconnects([&] { sdk->setHttpProxy("", 0, "", ""); }));
}

TEST_F(Universal, KeepsEveryUploadThatHasToWait) {
  phone->facts["networkstatus"] = "1";
  machine.call(device, [&] {
    sdk->uploadFile("/a");
    sdk->uploadFile("/a");
    sdk->reportDebugLog("title", "words", 0, 0);
  });
  machine.runFor(1s);
  machine.call(device, [&] {
    std::vector<std::string> waiting;
    for (const LogUploadInfo& info : sdk->getConfig().lock()->logUploadList) {
      waiting.push_back(info.filePath + info.feedbackTitle);
    }
    EXPECT_THAT(waiting, ElementsAre("/a", "/a", "title"));
  });
}

TEST_F(Universal, FeedbackArrivesWithTheLinesOfTheLink) {
  servers->server().keepLogs(folder / "arrived");
  machine.call(device, [&] { QelLogger::getInstance()->setLogPath(folder / "log"); });
  signIn();
  machine.call(device, [&] { sdk->reportDebugLog("title", "text", 0, 0); });
  machine.runFor(30s);
  EXPECT_EQ(phone->lastObject, BridgeObject(0));
  std::string arrived;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder / "arrived")) {
    if (entry.is_regular_file()) arrived += base::readFile(entry.path()).value_or("");
  }
  EXPECT_THAT(arrived, testing::HasSubstr("login begin"));
}

TEST_F(Universal, FeedbackTakesTheLastDayOnlyWhileTodaysLogIsSmall) {
  phone->facts["networkstatus"] = "1";
  const auto secondsAskedFor = [&] {
    machine.call(device, [&] { sdk->reportDebugLog("title", "text", 0, 0); });
    machine.runFor(1s);
    const LogUploadInfo& job = sdk->getConfig().lock()->logUploadList.back();
    return job.reportEndTime - job.reportBeginTime;
  };
  machine.call(device, [&] { QelLogger::getInstance()->setLogPath(folder / "log"); });
  EXPECT_EQ(secondsAskedFor(), 86'400u);
  machine.call(device, [&] {
    for (int line = 0; line < 60; ++line) {
      QelLogger::getInstance()->log(0, std::string(10'000, 'x'));
      QelLogger::getInstance()->flush();
    }
  });
  EXPECT_EQ(secondsAskedFor(), 0u);
}

TEST_F(Universal, ItsEndRemovesTheArchiveOfARunningUpload) {
  ASSERT_TRUE(base::replaceFile(folder / "notes/a.txt", "one"));
  machine.call(device, [&] { sdk->uploadFile(folder / "notes"); });
  const auto isPacked = [&] { return std::filesystem::exists(folder / "notes.zip"); };
  ASSERT_TRUE(machine.runUntil(isPacked, 1s));
  machine.call(device, [this] { sdk = nullptr; });
  machine.runFor(1s);
  EXPECT_FALSE(isPacked());
}

TEST_F(Universal, MayEndInsideItsOwnCallback) {
  std::weak_ptr<QelUniversalSDK> gone = sdk;
  status->then = [this] { sdk = nullptr; };
  machine.call(device, [this] { sdk->connect(); });
  ASSERT_TRUE(machine.runUntil([&] { return gone.expired(); }, 30s));
  machine.runFor(10s);
}

TEST(UniversalCode, NamesTheCarrierAndTheClient) {
  base::setLogHook([](const base::LogLine&) {});
  EXPECT_EQ(QelUniversalSDK::code2Apn(460, 7), QelAPNType::cmcc);
  EXPECT_EQ(QelUniversalSDK::code2Apn(460, 11), QelAPNType::cmct);
  EXPECT_EQ(QelUniversalSDK::code2Apn(460, 4), QelAPNType::unknow);
  EXPECT_EQ(QelUniversalSDK::code2Apn(310, 0), QelAPNType::unknow);
  EXPECT_EQ(QEL_SDK_PUV(static_cast<QelPlatform>(7), "DEBUG"), "V1_UNK_CLOUDQEL_3.0.9_1_DEBUG_A");
  EXPECT_EQ(QelUniversalSDK().getSocketMaxSeg2(), 1200);
  base::setLogHook(nullptr);
}

// ---- The same with real threads and sockets.

TEST(UniversalOverLoopback, CarriesTheSmallestAndTheLargestRequestsOfManyThreads) {
  base::setLogHook([](const base::LogLine&) {});
  const base::testing::TempFolder folder;
  service::Cloud cloud(folder / "cloud");
  cloud.addUser(1, "Ada");
  const std::string key = "sixteen byte key";
  service::AccessServer server(cloud, {key, "secret of tickets"});
  service::PhoneProtocols protocols(server, [](auto&, auto&) { return base::HttpResponse{404}; });
  const base::LoopbackServer port([&](base::Connection& peer) { protocols.serve(peer); });
  base::Deployment deployment;
  deployment.setText("access.domain.1", "127.0.0.1");
  deployment.setText("access.ports", std::to_string(port.port()));
  deployment.setBytes("access.key", key);

  auto sdk = std::make_shared<QelUniversalSDK>();
  sdk->init(zelvar(), phoneOnWifi(folder.path()), deployment);
  sdk->setLoginType(QelLoginType::Gabblo);
  sdk->connect();
  struct SignedIn final : LoginOutcome {
    void loginSucceed(QelLoginType, const QelLoginInfo&) override { done.raise(); }
    base::Signal done;
  };
  const auto login = std::make_shared<SignedIn>();
  sdk->getLoginManager()->login({{QelLoginInfoType::OAuthCode, server.authorise(1)}}, login);
  ASSERT_TRUE(login->done.wait(30s));

  struct Answer final : QelTransferCallback {
    void didReceviedData(const QelDataPtr& data, const QelErrorInfos&) override {
      received = std::move(data->data);
      done.raise();
    }
    void didSendDataFail(int64_t, const QelErrorInfos& info) override {
      received = info.description();
      done.raise();
    }
    std::string received;
    base::Signal done;
  };
  std::vector<std::thread> threads;
  for (const size_t size : {size_t{1}, size_t{300}, size_t{40'000}, size_t{524'288}}) {
    threads.emplace_back([&sdk, size] {
      for (int i = 0; i < 5; ++i) {
        const std::string data = base::random().bytes(size);
        const auto response = std::make_shared<Answer>();
        sdk->sendRequest(echo(data, response));
        ASSERT_TRUE(response->done.wait(30s));
        EXPECT_TRUE(response->received == data) << size;
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  sdk = nullptr;
  base::setLogHook(nullptr);
}
