#include <gtest/gtest.h>

#include "base/Inflate.h"
#include "base/Process.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/files/Folders.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/link/facade/NewQelSdkHelper.h"
#include "sdk/link/facade/QelOCDataSource.h"
#include "sdk/link/facade/QelSDK.h"
#include "sdk/link/facade/QelURLProtocol.h"
#include "sdk/link/facade/phone/NewQelNetworkHelper.h"
#include "sdk/link/facade/phone/QeliOSUtils.h"
#include "sdk/link/facade/transport/QelHTTPMessage.h"
#include "service/simulated/SimulatedHome.h"

namespace {

using namespace std::chrono_literals;
using platform::Error;
using platform::NetworkFacts;
using service::SimulatedHome;
using Fault = service::AccessFault::Kind;
using Key = QelLoginInfoType;
using Calls = std::vector<std::string>;

NewQelSdkHelper& sdk() {
  return *NewQelSdkHelper::sharedInstance();
}

/// Writes down each call with the queue that it came on.
struct Listener : NewQelTransferDelegate,
                  NewQelLoginDelegate,
                  QelPushDelegate,
                  QelConfigDelegate,
                  QelDeviceTokenDelegate {
  void add(const QString& call) {
    calls.push_back(call.toStdString() + " on " + base::Executor::current()->name());
  }
  void didReceviedData(const NewQelBizRecvData& answer, const QVariantMap& info) override {
    add(QString("answer %1 %2").arg(answer.seqno == seqno).arg(info["bizcode"].toInt()));
  }
  void didSendDataFail(const QVariantMap& info, int32_t number) override {
    add(QString("failure %1 %2").arg(number == seqno).arg(info["sdkcode"].toInt()));
  }
  void loginSucceed(QelLoginType, const QelLoginDictionary&) override { add("login"); }
  void didPushArrived(const QByteArray& data) override { add("push " + data); }
  void didGetConfigDataSuccess(const QMap<QString, QMap<QString, QString>>& data) override {
    add("config " + data.value("App").value("mode"));
  }
  void didSetDeviceToken(bool success) override { add(success ? "token" : "no token"); }

  int32_t seqno = 0;
  Calls calls;
};

class Facade : public ::testing::Test {
 protected:
  Facade() { start(); }

  void start() {
    if (phone) machine.kill(phone);
    phone = machine.start("phone");
    run([&] {
      platform::setRootFolder(QString::fromStdString(folder.path().string()));
      platform::setDeployment(SimulatedHome::deployment());
      platform::HttpClient::setSharedTransport(home.downloads(0));
      network->join();
    });
  }
  void run(const base::Block& block) { machine.call(phone, block); }
  /// What the listener hears after the block has run on a queue called "caller".
  Calls heardAfter(const base::Block& block) {
    run([&] { platform::Queue("caller").async(block); });
    machine.runFor(2min);
    return std::exchange(listener->calls, {});
  }
  void signIn() {
    std::string code;
    home.run([&] { code = home.authorise(); });
    const auto logIn = [&] {
      sdk().setAppInfo({.appId = 1000, .appType = 1});
      sdk().setLoginAccType(QelLoginType::Gabblo);
      sdk().loginWithInfo({{loginKey(Key::OAuthCode), QString::fromStdString(code)}}, listener);
    };
    ASSERT_EQ(heardAfter(logIn), Calls{"login on main"});
  }
  void send(const QString& command) {
    listener->seqno =
        sdk().sendBizData({.command = command, .timeout = 30, .bizDelegate = listener});
  }

  const base::testing::TempFolder folder;
  const std::shared_ptr<Listener> listener = std::make_shared<Listener>();
  base::Simulation machine{1};
  const std::shared_ptr<runtime::SimulatedNetwork> network = runtime::SimulatedNetwork::make();
  SimulatedHome home{machine, network};
  base::Simulation::Program phone;
};

TEST_F(Facade, DoesNothingBeforeItsSetUp) {
  const auto everything = [&] {
    send("zelvar.test.2201");
    EXPECT_EQ(sdk().loginWithInfo({}, listener), 0);
    EXPECT_FALSE(sdk().getCurrentAccount().isValid());
    sdk().getConfig(listener);
    sdk().resetQelSession();
  };
  EXPECT_EQ(heardAfter(everything), Calls());
  EXPECT_EQ(listener->seqno, 0);
}

TEST_F(Facade, ARequestEndsOnceOnTheQueueThatSentIt) {
  signIn();
  home.faults().add({.kind = Fault::businessCode, .value = 1029, .command = "refused"});
  home.faults().add({.kind = Fault::never, .command = "silent"});
  const std::pair<const char*, const char*> cases[] = {{"zelvar.test.2201", "answer 1 0"},
                                                       {"refused", "failure 1 -807"},
                                                       {"silent", "failure 1 -622"},
                                                       {"qel.heartbeat", "failure 0 -101"}};
  for (const auto& [command, call] : cases) {
    EXPECT_EQ(heardAfter([&] { send(command); }), Calls{call + std::string(" on caller")});
  }
  const auto cancelled = [&] {
    send("zelvar.test.2201");
    sdk().cancelRequest(listener->seqno);
  };
  EXPECT_EQ(heardAfter(cancelled), Calls());
}

TEST_F(Facade, TheBusinessCanRefuseWithAndWithoutAnAnswer) {
  signIn();
  for (const char* const body : {"why", ""}) {
    home.faults().add(
        {.kind = Fault::businessCode, .value = 1029, .command = "echo", .body = body});
    const auto ask = [&] {
      sdk().sendRequest("hello", "qeltest/echo", 30, [&](const auto& end) {
        EXPECT_EQ(end.businessError.code, 1029);
        EXPECT_EQ(end.businessError.domain, QelDomainQelError);
        EXPECT_EQ(bool(end.error), end.data.isEmpty());
        listener->add(end.data);
      });
    };
    EXPECT_EQ(heardAfter(ask), Calls{body + std::string(" on caller")});
  }
}

TEST_F(Facade, PushesAndConfigurationComeOnMainAndTheTokensResultOnItsQueue) {
  signIn();
  EXPECT_EQ(heardAfter([&] { sdk().setDeviceToken("ab", true, false, 0, {}, listener); }),
            Calls{"token on caller"});
  home.access().setConfig("App", "mode", "quiet");
  const Calls config = heardAfter([&] { sdk().getConfig(listener); });
  EXPECT_EQ(config.empty() ? "" : config[0], "config quiet on main");
  heardAfter([] { sdk().regQelConfigDelegate(std::make_shared<QelConfigDelegate>()); });

  for (const bool remove : {false, true}) {
    heardAfter([&] {
      sdk().registerPushReceiver(listener, false);
      sdk().registerPushReceiver(listener, remove);
    });
    home.run([&] { home.access().push(SimulatedHome::kUser, "news", "hello"); });
    machine.runFor(10min);
    EXPECT_EQ(std::exchange(listener->calls, {}), remove ? Calls() : Calls{"push hello on main"});
  }
}

TEST_F(Facade, TheDataSourceKeepsValuesAndAccountsOverARestart) {
  const std::string bytes("a\0\xff", 3);
  run([&] {
    QelOCDataSource source;
    EXPECT_EQ(source.save({{"kept", bytes}}), 0);
    for (const QelLoginType type : {QelLoginType::Gabblo, QelLoginType::WID}) {
      source.saveLoginInfo(type, "A", {{Key::B2, bytes}, {Key::TokenGenerateTime, "42x"}});
      source.saveLoginInfo(type, "B", {{Key::Uin, "abc"}});
    }
    source.saveLoginInfo(QelLoginType::Gabblo, "A", {{Key::Uin, "merged"}});
  });
  start();
  run([&] {
    QelOCDataSource source;
    std::map<std::string, std::string> values{{"kept", ""}, {"other", "mine"}, {"runmode", ""}};
    source.get(values);
    EXPECT_EQ(values, (decltype(values){{"kept", bytes}, {"other", "mine"}, {"runmode", "1"}}));

    std::map<std::string, QelLoginInfo> several, one;
    source.getLoginInfo(QelLoginType::Gabblo, several);
    source.getLoginInfo(QelLoginType::WID, one);
    EXPECT_EQ(
        several["A"],
        (QelLoginInfo{{Key::Uin, "merged"}, {Key::TokenGenerateTime, "42"}, {Key::B2, bytes}}));
    EXPECT_EQ(one, (decltype(one){{"B", {{Key::Uin, "abc"}}}}));
  });
}

TEST_F(Facade, NamesTheNetworkInTheLinksCodes) {
  struct Case {
    NetworkFacts facts;
    int networkType;
    int64_t carrierType;
    const char* mnc;
  };
  const Case cases[] = {{{NetworkFacts::cellular, "LTE", "460", "01", "Two"}, 4, 2, "46001"},
                        {{NetworkFacts::cellular, "GPRS", "460", "20", "Four"}, 2, 4, "46020"},
                        {{NetworkFacts::cellular, "new", "310", "01", "Far"}, 3, 0, "31001"},
                        {{NetworkFacts::wifi, {}, "460", {}, "None"}, 5, 0, "nomnc"},
                        {{NetworkFacts::none}, 1, 0, "nomnc"}};
  for (const Case& each : cases) {
    run([&] {
      NewQelNetworkHelper::sharedInstance();
      NetworkFacts::set(each.facts);
    });
    run([&] {
      EXPECT_EQ(QeliOSUtils::getNetworkType(), each.networkType);
      EXPECT_EQ(NewQelNetworkHelper::sharedInstance()->getCarrierType(), each.carrierType);
      EXPECT_EQ(NewQelNetworkHelper::sharedInstance()->getMNC(), each.mnc);
    });
  }
}

TEST_F(Facade, SpeedTestsKeepAnIntervalOfSeconds) {
  run([] {
    QelSDK& link = *base::shared<QelSDK>();
    link.setAppInfo({.appId = 1000, .appType = 1});
    link.ipSpeedTest(500, 500);
  });
  for (const size_t asked : {1, 1, 2}) {
    machine.runFor(5min);
    EXPECT_EQ(home.faults().count("qel.gettestip"), asked);
    run([] { base::shared<QelSDK>()->ipSpeedTest(0, 0); });
  }
}

// ---- Web requests over the link.

TEST(QelHTTPMessage, WritesRequestsAndReadsAnswers) {
  EXPECT_EQ(QelHTTPMessage::serialize({.method = "POST",
                                       .url = "https://a.test:8/p?q=1#f",
                                       .headers = {{"host", "b"}, {"X", "1\r\nY: 2"}},
                                       .body = "body"}),
            "POST /p?q=1 HTTP/1.1\r\nX: 1  Y: 2\r\nHost: a.test\r\nAccept: */*\r\n"
            "Content-Length: 4\r\n\r\nbody");

  const auto gzip = QByteArray::fromStdString(base::deflate("text", base::Packing::gzip));
  const auto bodyOf = [](const QByteArray& encoding, const QByteArray& body) {
    const QByteArray head = "HTTP/1.1 200 OK\r\nContent-Encoding: " + encoding + "\r\n\r\n";
    return QelHTTPMessage::parse(head + body, {})->body;
  };
  EXPECT_EQ(bodyOf("gzip", gzip), "text");
  EXPECT_EQ(bodyOf("GZIP", gzip), gzip);
  EXPECT_TRUE(bodyOf("gzip", gzip.chopped(9)).isNull());
  EXPECT_FALSE(QelHTTPMessage::parse("HTTP/1.1 200 OK\r\nCut: sho", {}));
}

TEST_F(Facade, TheUrlProtocolCarriesWhatIsListedOrMarked) {
  home.web().add("/a/", [](const auto&) { return base::HttpResponse{200, {}, "direct"}; });
  const auto serve = [&](const char* path, const char* message) {
    home.faults().add({.kind = Fault::replaced,
                       .times = 2,
                       .command = std::string("cloud.test/a/") + path,
                       .body = message});
  };
  serve("moved", "HTTP/1.1 302 Found\r\nLocation: page\r\n\r\n");
  serve("page", "HTTP/1.1 200 OK\r\n\r\nlink");
  serve("black", "HTTP/1.1 404 Not Found\r\n\r\nmarked");
  serve("cut", "HTTP/1.1 200");
  home.access().setConfig("CLOUD_QELURL_WITLIST", "1", "(");
  home.access().setConfig("CLOUD_QELURL_WITLIST", "2", "/a/");
  home.access().setConfig("CLOUD_QELURL_BLKLIST", "1", "black");
  signIn();
  heardAfter([&] { sdk().getConfig(std::make_shared<QelConfigDelegate>()); });
  run([] {
    const auto protocol = std::make_shared<QelURLProtocol>();
    protocol->bindSDKInstance(NewQelSdkHelper::sharedInstance());
    platform::UrlProtocol::add(protocol);
  });

  const std::string longPath = "/a/page" + std::string(300, 'x');
  const std::tuple<const char*, bool, const char*> cases[] = {
      {"/a/page", false, "link"},    {longPath.c_str(), false, "direct"},
      {"/a/moved", false, "link"},   {"/a/cut", false, "error 9"},
      {"/a/black", false, "direct"}, {"/a/black", true, "marked"}};
  for (const auto& [path, isMarked, body] : cases) {
    const auto fetch = [&] {
      platform::HttpClient().fetch(
          {.url = QString("https://cloud.test") + path,
           .properties = {{QelURLProtocol::kShouldUseQel, isMarked}}},
          [&](const platform::HttpResponse& response, const Error& error) {
            listener->add(error ? QString("error %1").arg(error.code) : response.body);
          });
    };
    EXPECT_EQ(heardAfter(fetch), Calls{body + std::string(" on caller")});
  }
}

}  // namespace
