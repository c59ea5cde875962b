#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/Files.h"
#include "base/Inflate.h"
#include "base/Simulation.h"
#include "base/net/StreamTransport.h"
#include "base/testing/TempFolder.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/UserDefaults.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/Json.h"
#include "platform/keys/Keychain.h"
#include "platform/net/HttpDelivery.h"
#include "sdk/webnet/core/common/Statistics.h"
#include "sdk/webnet/core/device/GaskBrowserInfo.h"
#include "sdk/webnet/core/envelope/EnvelopeServices.h"
#include "sdk/webnet/core/envelope/NRVIpListManager.h"
#include "sdk/webnet/core/envelope/RXWhiteList.h"
#include "sdk/webnet/facade/RXWebViewHelper.h"
#include "service/webnet/ConfigServer.h"
#include "service/webnet/EnvelopeServer.h"

namespace webnet {
namespace {

using namespace std::chrono_literals;
using base::shared;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

/// nullopt: the server is dead.
using Response = std::optional<base::HttpResponse>;
using Handler = std::function<Response(const QString& server, const base::HttpRequest&)>;

struct InProcess final : platform::HttpTransport, platform::HttpCall, base::StreamTransport {
  explicit InProcess(Handler handler) : handler(std::move(handler)) {}

  std::shared_ptr<HttpCall> start(const platform::HttpRequest& request, platform::HttpEvents events,
                                  const platform::Queue& queue) override {
    const auto delivery = std::make_shared<platform::HttpDelivery>(std::move(events), queue);
    const Response answer = handler(
        request.url.section('/', 2, 2),
        {"POST", '/' + request.url.section('/', 3).toStdString(), {}, request.body.toStdString()});
    if (answer) {
      platform::HttpResponse head{answer->status};
      for (const auto& [name, value] : answer->headers)
        head.headers.emplace_back(name.c_str(), value.c_str());
      delivery->response(head);
      delivery->data(QByteArray::fromStdString(answer->body));
    }
    delivery->end(answer ? platform::Error() : platform::Error{"dead"});
    return std::make_shared<InProcess>(nullptr);
  }
  void cancel() override {}
  void abandon() override {}
  /// The proxy never answers.
  std::unique_ptr<base::Stream> open(std::string, uint16_t, base::StreamEvents) override {
    return nullptr;
  }

  const Handler handler;
};

/// The library and its envelope, configuration and report servers, in a simulation.
class WebNetServices : public ::testing::Test {
 protected:
  WebNetServices() {
    settings.setBytes("webnet.envelope.key", key.publicDer().value());
    settings.setBytes("webnet.config.key", key.publicDer().value());
    settings.setText("webnet.envelope.server", "default");
    settings.setText("webnet.config.origin", "http://config");
    settings.setText("webnet.report.origin", "http://report");
    restartEnvelopeServer();
  }

  void restartEnvelopeServer() {
    envelopes.emplace(key,
                      service::EnvelopeServer::Offer{
                          {"a", "b", "c"}, {"proxy:1"}, {{21, {"*.direct.test"}}, {99, {"x"}}}});
  }

  /// Gives the requests of the start.
  std::vector<std::string> startPhone() {
    if (phone) machine.kill(phone);
    phone = machine.start("phone");
    return on([&] {
      platform::setRootFolder((folder / "phone").c_str());
      platform::setDeployment(settings);
      const auto transport =
          std::make_shared<InProcess>(std::bind_front(&WebNetServices::answer, this));
      platform::HttpClient::setSharedTransport(transport);
      base::StreamTransport::use(transport);
      RXWebViewHelper::startProxyWithWorker();
    });
  }

  Response answer(const QString& server, const base::HttpRequest& request) {
    const bool isEnvelope = request.path() == "/";
    const char* const keying = request.target.starts_with("/?tk=") ? " token"
                               : request.target == "/"             ? " plain"
                                                                   : " key";
    asked.push_back(server.toStdString() + (isEnvelope ? keying : ""));
    if (dead.contains(server)) return std::nullopt;
    if (isEnvelope && script) return script(request);
    return isEnvelope ? envelopes->answer(request) : config.answer(request);
  }

  /// The requests that the block, and what it sets going, make within the time.
  std::vector<std::string> on(const base::Block& block, base::Millis time = 1s) {
    machine.call(phone, block);
    machine.runFor(time);
    return std::exchange(asked, {});
  }
  std::vector<std::string> after(base::Millis time) {
    return on([] {}, time);
  }
  std::vector<std::string> askForGuid() {
    return on([] { NrvGuidService::getGuidWithTrigeredType(0); });
  }
  std::vector<std::string> background() {
    return on([] {
      platform::NotificationCenter::shared()->post(platform::kApplicationDidEnterBackground);
    });
  }
  QByteArray guid() {
    QByteArray value;
    on([&] { value = shared<GaskBrowserInfo>()->guidData(); });
    return value;
  }

  const base::testing::TempFolder folder;
  const platform::RsaKey key = platform::RsaKey::generate(1024).value();
  base::Deployment settings;
  std::optional<service::EnvelopeServer> envelopes;
  service::ConfigServer config{key, "cloud.test", folder / "reports"};
  std::function<base::HttpResponse(const base::HttpRequest&)> script;
  QStringList dead;
  std::vector<std::string> asked;
  base::Simulation machine{1};
  base::Simulation::Program phone;
};

TEST_F(WebNetServices, TheFirstStartFetchesWhatLaterStartsKeep) {
  startPhone();
  const QByteArray first = guid();
  EXPECT_NE(first, QByteArray(16, '0'));
  background();
  dead = {"default", "a", "config"};
  startPhone();
  EXPECT_EQ(guid(), first);
  on([] {
    EXPECT_TRUE(shared<RXWhiteListUtils>()->rxProxyWhiteList.isInWhiteList("x.direct.test"));
    EXPECT_TRUE(shared<RXWhiteListUtils>()->dnsUDPWhiteList.isInWhiteList("x.cloud.test"));
    EXPECT_EQ(shared<NRVIpListManager>()->getCurrentIpOfType(spdyProxyIps), "proxy:1");
    EXPECT_FALSE(platform::UserDefaults::standard()->value("NrvGaskTokenLocalInfo").isValid());
  });
  EXPECT_THAT(askForGuid(), ElementsAre("a token", "b token"));
  on([&] { EXPECT_EQ(shared<GaskBrowserInfo>()->getQGuid(), first.toHex()); });
}

TEST_F(WebNetServices, TheWhiteListIsFetchedOnceADayByWhateverClock) {
  startPhone();
  const size_t usual = startPhone().size();
  machine.setWallMs(machine.clock().wallMs() - base::Millis(365 * 24h).count());
  EXPECT_EQ(startPhone().size(), usual + 1);
  EXPECT_EQ(startPhone().size(), usual);
}

TEST_F(WebNetServices, ARejectedOrOldTokenLeadsToOneNewKeyExchange) {
  startPhone();
  restartEnvelopeServer();
  EXPECT_THAT(askForGuid(), ElementsAre("a token", "a key"));
  EXPECT_THAT(askForGuid(), ElementsAre("a token"));
  after(24h - 50s);
  EXPECT_THAT(askForGuid(), ElementsAre("a key"));
  script = [](auto&) { return base::HttpResponse{700}; };
  EXPECT_THAT(askForGuid(), ElementsAre("a token", "a key"));
}

TEST_F(WebNetServices, ATokenThatLiesInTheClearMovesIntoTheKeychain) {
  startPhone();
  const QString name = "NrvGaskTokenLocalInfo";
  on([&] {
    const auto& keychain = platform::Keychain::shared();
    platform::UserDefaults::standard()->set(name, keychain->load(name).bytes);
    keychain->remove(name);
  });
  EXPECT_THAT(askForGuid(), ElementsAre("a token"));
  on([&] { EXPECT_FALSE(platform::UserDefaults::standard()->value(name).isValid()); });
  EXPECT_THAT(askForGuid(), ElementsAre("a token"));
}

TEST_F(WebNetServices, OnlyAWellFormedGuidIsStored) {
  startPhone();
  const QByteArray known = guid();
  const std::tuple<std::string, int, QByteArray> cases[] = {
      {std::string(32, 'z'), 0, known},
      {std::string(17, 'a'), 0, known},
      {std::string(16, 'a'), 1, known},
      {std::string(32, '4'), 0, QByteArray(16, 'D')}};
  for (const auto& [sent, code, stored] : cases) {
    UniPacket response;
    response.putObjectAttr("rsp", NrvGuidRsp{sent});
    response.setReturnCode(code);
    script = [&](const base::HttpRequest& request) {
      return base::HttpResponse{request.target == "/" ? 200 : 702, {}, response.toData()};
    };
    EXPECT_EQ(askForGuid().back(), "a plain");
    EXPECT_EQ(guid(), stored) << sent;
  }
}

TEST_F(WebNetServices, ACallTellsItsResponseOrThatItHasFailed) {
  startPhone();
  std::vector<std::string> told;
  const auto tell = [&](const std::optional<NrvGuidRsp>& response, int) {
    const std::string kept = shared<GaskBrowserInfo>()->guidData().toStdString();
    told.push_back(!response ? "failed" : response->vGuid == kept ? "stored" : "not stored");
  };
  for (const QStringList& servers : {QStringList(), QStringList{"a", "b", "c", "default"}}) {
    dead = servers;
    on([&] { NrvGuidService::getGuidWithTrigeredType(0, tell); }, 1min);
  }
  EXPECT_THAT(told, ElementsAre("stored", "failed"));
}

TEST_F(WebNetServices, AForgedResponseChangesNeitherGuidNorToken) {
  startPhone();
  const QByteArray known = guid();
  UniPacket forged;
  forged.putObjectAttr("rsp", NrvGuidRsp{Bytes(16, 'x')});
  script = [&](auto&) {
    return base::HttpResponse{200, {{"tk", "forged"}, {"maxage", "9000000"}}, forged.toData()};
  };
  askForGuid();
  EXPECT_EQ(guid(), known);
  script = nullptr;
  EXPECT_THAT(askForGuid(), ElementsAre("a token"));
}

TEST_F(WebNetServices, NoEnvelopeLeavesWithoutAKeyToWrapWith) {
  settings.setText("webnet.envelope.key", "broken");
  startPhone();
  EXPECT_THAT(askForGuid(), IsEmpty());
}

TEST_F(WebNetServices, DeadEndpointsAreLeftAndAnExhaustedListIsFetchedAnew) {
  startPhone();
  dead = {"a", "b", "c"};
  EXPECT_THAT(askForGuid(), ElementsAre("a token", "b token", "c token"));
  EXPECT_THAT(askForGuid(), ElementsAre("a token", "b token", "c token"));
  // The eighth failure: the call goes on at the default endpoint, and new lists are asked for.
  EXPECT_THAT(askForGuid(), ElementsAre("a token", "b token", "default token", "default token"));
  dead.clear();
  EXPECT_THAT(askForGuid(), ElementsAre("a token"));
}

TEST_F(WebNetServices, ServersThatWereDeadAtTheStartAreAskedAgain) {
  dead = {"default", "config"};
  startPhone();
  EXPECT_THAT(after(10s), ElementsAre("config", "config"));
  dead.clear();
  EXPECT_THAT(after(300s), ElementsAre("default key"));
  EXPECT_THAT(after(23h), IsEmpty());
  EXPECT_THAT(after(1h), ElementsAre("config", "config"));
  after(20h);
  startPhone();
  EXPECT_THAT(after(3h), IsEmpty());
  EXPECT_THAT(after(1h), ElementsAre("config", "config"));
}

TEST_F(WebNetServices, TheCountsOfAFailedReportGoWithTheNext) {
  startPhone();
  on([] { count(Statistic::dnsStarted); });
  EXPECT_THAT(background(), IsEmpty());
  for (const QStringList& down : {QStringList{"report"}, QStringList()}) {
    dead = down;
    on([] { count(Statistic::pageView); });
    EXPECT_THAT(background(), ElementsAre("report"));
  }
  EXPECT_THAT(background(), IsEmpty());
  const auto file = std::filesystem::directory_iterator(folder / "reports")->path();
  const QJsonObject report = platform::jsonObject(base::readFile(file)->c_str());
  EXPECT_EQ(std::pair(report["PV"].toInt(), report["TDNS"].toInt()), std::pair(2, 1));
}

}  // namespace
}  // namespace webnet
