#include <gmock/gmock.h>

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/QelLogUploads.h"
#include "sdk/link/core/QelRunMode.h"
#include "sdk/link/request/IdentityRequests.h"
#include "sdk/link/request/QelPingSender.h"
#include "sdk/link/request/QelPushManager.h"
#include "sdk/link/request/SessionRequests.h"
#include "sdk/link/request/TicketRequests.h"
#include "sdk/link/request/testing/SimulatedLink.h"
#include "sdk/runtime/Tea.h"

using namespace std::chrono_literals;
using namespace NEWZMF_SERVICE;
using qelkel::Bytes;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using Info = QelLoginInfoType;
using Reply = TestAccessServer::Reply;
using Request = TestAccessServer::Request;

namespace {

const std::string kKey = "0123456789abcdef";

/// Notes every end as a text.
struct Ends : QelGetB2Callback, QelGetUidCallback, QelGetWidCallback, QelGetTokenCallback {
  static std::string failed(const QelErrorInfos& info) {
    return "failed " + std::to_string(info.sdkCode);
  }
  void didRequestTimeout() override { ends.push_back("timed out"); }
  void didB2LoginSuccess(const std::string& suid, const std::string& b2,
                         const std::string& key) override {
    ends.push_back(suid + "/" + b2 + "/" + key);
  }
  void didB2LoginFail(const QelErrorInfos& info) override { ends.push_back(failed(info)); }
  void didGetUidSuccess(const QelLoginInfo& received) override {
    info = received;
    ends.push_back("uid");
  }
  void didGetUidFail(const QelErrorInfos& info) override { ends.push_back(failed(info)); }
  void didGetWidSuccess(int64_t wid, const std::string& b2, const std::string&) override {
    ends.push_back(std::to_string(wid) + "/" + b2);
  }
  void didGetWidFail(const QelErrorInfos& info) override { ends.push_back(failed(info)); }
  void didGetTokenSuccess(const std::string& token, int64_t expireTime) override {
    ends.push_back(token + "/" + std::to_string(expireTime));
  }
  void didGetTokenFail(const QelErrorInfos& info) override { ends.push_back(failed(info)); }

  std::vector<std::string> ends;
  QelLoginInfo info;
};

/// One interface for each kind of request.
template <class C>
std::shared_ptr<QelRequestCallback> as(const std::shared_ptr<Ends>& ends) {
  return std::shared_ptr<QelRequestCallback>(ends, static_cast<C*>(ends.get()));
}

template <class S>
S decoded(const std::string& bytes) {
  S value;
  EXPECT_EQ(UnpackGask(bytes, value), Gask::Ok);
  return value;
}

template <class S>
Bytes encoded(const S& value) {
  std::string bytes;
  EXPECT_EQ(PackGask(value, bytes, 1 << 20), Gask::Ok);
  return bytes;
}

class Commands : public testing::Test {
 protected:
  Commands() {
    link->login->needsKey = true;
    link->login->info = {{Info::B2, "ticket"},
                         {Info::B2Key, kKey},
                         {Info::Suid, "suid1"},
                         {Info::St, "session ticket"},
                         {Info::StKey, "fedcba9876543210 and more"}};
    link->server.tickets = {{"ticket", kKey}, {"session ticket", "fedcba9876543210"}};
    link.onTask([&] { link->sessions->connect(); });
  }

  void send(QelRequestKind kind, std::shared_ptr<QelRequestCallback> callback,
            const std::function<void(QelRequestData&)>& change = {}) {
    link.onTask([&] {
      QelRequestData data = link->describe(kind, std::move(callback));
      if (change) change(data);
      link->send(data);
    });
  }
  /// The server's side of a key agreement: its public key, and the response under the agreed key.
  std::pair<Bytes, Bytes> agree(const std::string& clientKey, const std::string& plain) {
    OpenSSLECDHWrapper keys;
    const Bytes publicKey = keys.getPublicKey();
    return {publicKey, ulvo_symmetry_encrypt2(plain, keys.getSecretKey(clientKey).substr(0, 16))};
  }

  base::testing::QuietLog quiet;
  SimulatedLink link;
  const std::shared_ptr<Ends> ends = std::make_shared<Ends>();
};

}  // namespace

TEST_F(Commands, ExchangeTheSessionTicketForOneOfTheLink) {
  link->server.on("qel.login", [&](const Request& request, Reply& reply) {
    EXPECT_EQ(decoded<QelCmdLoginReq>(request.BusiBuff).suid, "suid1");
    reply.response.BusiBuff = encoded(QelCmdLoginRsp{kKey, "b2", {}, "suid2"});
  });
  send(QelRequestKind::B2, as<QelGetB2Callback>(ends));
  link.pass(1s);
  EXPECT_THAT(ends->ends, ElementsAre("suid2/b2/" + kKey));
  EXPECT_EQ(link->server.heads[0].encryptType, QelEncryptTypeST);
  EXPECT_EQ(link->login->info[Info::Suid], "suid2");
  EXPECT_EQ(link->reports->reports[0].cmd, "qel.internal.login.b2");

  link->server.on("qel.login", [&](const Request&, Reply& reply) {
    reply.response.BusiBuff = encoded(QelCmdLoginRsp{"", "b2", {}, "suid2"});
  });
  send(QelRequestKind::B2, as<QelGetB2Callback>(ends));
  link.pass(1s);
  link->server.on("qel.login", [&](const Request&, Reply& reply) { reply.silent = true; });
  send(QelRequestKind::B2, as<QelGetB2Callback>(ends));
  link.pass(61s);
  EXPECT_THAT(ends->ends, ElementsAre("suid2/b2/" + kKey, "failed -807", "timed out"));
}

TEST_F(Commands, WaitForTheTicketsThatTheyTravelUnder) {
  link->server.on("qel.login", [&](const Request&, Reply& reply) {
    reply.response.BusiBuff = encoded(QelCmdLoginRsp{kKey, "b2", {}, "suid2"});
  });
  link->login->renewed = link->login->info;
  link->login->info = {};
  send(QelRequestKind::B2, as<QelGetB2Callback>(ends));
  link.pass(1s);
  EXPECT_THAT(link->server.heads, IsEmpty());
  link.onTask([&] { link->login->becomeReady(); });
  link.pass(1s);
  EXPECT_THAT(ends->ends, ElementsAre("suid2/b2/" + kKey));
}

TEST_F(Commands, ObtainATicketWithoutAnAccountUnderAnAgreedKey) {
  enum { good, noServerKey, wrongKey, noExtra } way = good;
  link->server.on("qel.loginnouin", [&](const Request& request, Reply& reply) {
    const auto wanted = decoded<QelCmdLoginNoUinReq>(request.BusiBuff);
    auto [serverKey, body] = agree(wanted.pubKey, encoded(QelCmdLoginRsp{kKey, "b2", {}, "s"}));
    if (way == noServerKey) serverKey.clear();
    if (way == wrongKey) body = ulvo_symmetry_encrypt2("x", kKey);
    qelgask::UniAttribute extra;
    extra.put(way == noExtra ? "other" : "qel.loginnouin", QelCmdLoginNoUinRsp{serverKey});
    reply.response.BusiBuff = body;
    reply.response.Extra = extra.encode();
  });
  for (const auto each : {good, noServerKey, wrongKey, noExtra}) {
    way = each;
    send(QelRequestKind::B2NoUin, as<QelGetB2Callback>(ends));
    link.pass(1s);
  }
  EXPECT_THAT(ends->ends, ElementsAre("s/b2/" + kKey, "failed -913", "failed -807", "failed -913"));
  EXPECT_EQ(link->server.heads[0].encryptType, QelEncryptTypeNone);
}

TEST_F(Commands, LearnTheAccountBehindAnAuthorisation) {
  link->login->info[Info::OpenId] = "openid1";
  link->server.on("qel.getuid", [&](const Request& request, Reply& reply) {
    const auto wanted = decoded<QelCmdGetUidByBusiIdReq>(request.BusiBuff);
    EXPECT_EQ(wanted.idType, 1);
    EXPECT_EQ(wanted.busiId, "openid1");
    QelCmdGetUidByBusiIdRsp account{0, "openid2", "", "refresh", 100, {kKey, "b2"}};
    account.userInfo = {"name", "", "", "", "", "last", -1};
    account.accesstoken = "access";
    account.accesstokenExpiresIn = 0x80000000;
    reply.response.BusiBuff = encoded(account);
  });
  send(QelRequestKind::GetUid, as<QelGetUidCallback>(ends));
  link.pass(1s);
  ASSERT_THAT(ends->ends, ElementsAre("uid"));
  const int64_t now = link.machine.clock().wallSeconds();
  EXPECT_EQ(ends->info[Info::IsRegister], "0");
  EXPECT_EQ(ends->info[Info::OpenId], "openid2");
  EXPECT_EQ(ends->info[Info::B2], "b2");
  EXPECT_EQ(ends->info[Info::Profile0], "name");
  EXPECT_EQ(ends->info[static_cast<Info>(37)], "last");
  EXPECT_EQ(ends->info[Info::ProfileByte], "-1");
  EXPECT_NEAR(static_cast<double>(std::stoll(ends->info[Info::AccessTokenExpireTime])),
              static_cast<double>(now + 0x80000000), 2);
  EXPECT_FALSE(ends->info.contains(Info::ExtraData));
}

TEST_F(Commands, ObtainAnAnonymousUidAndTheNumberOfTheInstallation) {
  link->server.on("qel.getanonymousuid", [&](const Request& request, Reply& reply) {
    const auto wanted = decoded<QelCmdGetAnonymousUidBusiReq>(request.BusiBuff);
    const auto [serverKey, body] =
        agree(wanted.pubKey, encoded(QelCmdGetAnonymousUidBusiRsp{"anon", {kKey, "b2"}}));
    qelgask::UniAttribute extra;
    extra.put("qel.getanonymousuid", QelCmdGetAnonyUidExtraRsp{serverKey});
    reply.response.BusiBuff = body;
    reply.response.Extra = extra.encode();
  });
  link->server.on("qelcloud.getwid", [&](const Request& request, Reply& reply) {
    const auto wanted = decoded<QelCloudCmdGetWidReq>(request.BusiBuff);
    EXPECT_EQ(wanted.wid, 999);
    const auto [serverKey, body] = agree(wanted.pubKey, encoded(QelCloudCmdGetB2Rsp{kKey, "b2"}));
    reply.response.BusiBuff = encoded(QelCloudCmdGetWidRsp{4711, serverKey, body});
  });
  send(QelRequestKind::GetAnonymUid, as<QelGetUidCallback>(ends));
  send(QelRequestKind::GetWid, as<QelGetWidCallback>(ends), [](auto& data) { data.uin = 999; });
  link.pass(1s);
  EXPECT_THAT(ends->ends, ElementsAre("uid", "4711/b2"));
  EXPECT_EQ(ends->info[Info::Uid], "anon");
  EXPECT_THAT(ends->info, testing::Contains(Pair(Info::ExtraData, "")));

  // Whoever waits for a key must hear when none comes.
  for (const char* command : {"qelcloud.getwid", "qel.getanonymousuid", "qel.gettoken"}) {
    link->server.on(command, [](const Request&, Reply& reply) { reply.silent = true; });
  }
  ends->ends.clear();
  send(QelRequestKind::GetWid, as<QelGetWidCallback>(ends));
  send(QelRequestKind::GetToken, as<QelGetTokenCallback>(ends));
  link.pass(61s);
  send(QelRequestKind::GetAnonymUid, as<QelGetUidCallback>(ends));
  link.onTask([&] { link->context.requestManager->cancelAllRequest(); });
  EXPECT_THAT(ends->ends, ElementsAre("timed out", "timed out", "failed -809"));
}

TEST_F(Commands, TakeTheFirstAccessTokenThatIsOne) {
  link->server.on("qel.gettoken", [&](const Request&, Reply& reply) {
    reply.response.BusiBuff =
        encoded(QelCmdGetTokenRsp{{{192, "refresh", 5}, {193, "", 5}, {193, "access", 100}}});
  });
  const int64_t now = link.machine.clock().wallSeconds();
  send(QelRequestKind::GetToken, as<QelGetTokenCallback>(ends));
  link.pass(100ms);
  EXPECT_THAT(ends->ends, ElementsAre("access/" + std::to_string(now + 100)));
}

// ---- Handshake, heartbeat, ping.

TEST_F(Commands, TellTheServerHowAndWhyTheyCome) {
  link->phone->facts["apn"] = "2";
  std::string handshake;
  link.onTask([&] {
    const auto request =
        QelRequestFactory::buildHandshakeRequest(&link->context, 77, QelIpType::Redirect, false);
    handshake = request->buildRequestPacket()->data;
  });
  const auto packet = QelPacketHead::decode(handshake);
  ASSERT_TRUE(packet);
  const auto body = qel::ServerPackets::openRequest(*packet, link->server.fixedKey);
  ASSERT_TRUE(body);
  EXPECT_EQ(body->ServiceCmd, "qel.handshake");
  const auto hello = decoded<QelCmdHandShakeReq>(body->BusiBuff);
  EXPECT_EQ(hello.normalSession, 0);
  EXPECT_EQ(hello.mgrInfo.ipPrinciple, 2);
  EXPECT_EQ(hello.mgrInfo.apnType, 2);

  link->context.configManager->configCookie = "cookie";
  link->context.configManager->runMode = 2;
  link.onTask([&] {
    link->context.requestManager->send(QelRequestFactory::buildHeartBeatRequest(
        &link->context, link->context.requestManager->generateSeqNo(), QelProtocol::Http,
        QelHeartBeatScene::Background));
  });
  link.pass(1s);
  ASSERT_EQ(link->server.requests.size(), 1u);
  const Request& heartbeat = link->server.requests[0];
  const auto beat = decoded<QelCmdHeartBeatReq>(heartbeat.BusiBuff);
  EXPECT_EQ(beat.suid, "suid1");
  EXPECT_EQ(beat.scene, 6);
  EXPECT_TRUE(beat.mgrInfo.isBackground);
  qelgask::UniAttribute extra;
  extra.decode(heartbeat.Extra);
  NEWZMF_PROTOCAL::mobile_get_config_req config;
  extra.get("conf_info_req", config);
  EXPECT_EQ(config.cookie, "cookie");
  EXPECT_EQ(link->heartbeats->answers, 1);
}

TEST_F(Commands, BreakASilenceWithAPing) {
  std::shared_ptr<QelPingSender> pings;
  link.onTask([&] {
    pings = std::make_shared<QelPingSender>(&link->context);
    pings->init();
    link->context.requestManager->setRequestProcessor(pings);
  });
  for (int i = 0; i < 5; ++i) {
    link.pass(100s);
    link.onTask([&] { link->transfer("zelvar.any.1", "data"); });
  }
  link.pass(1s);
  EXPECT_EQ(link->server.heads.size(), 5u);
  link.pass(268s);
  EXPECT_EQ(link->server.heads.size(), 5u);
  link.pass(2s);
  ASSERT_EQ(link->server.heads.size(), 6u);
  EXPECT_EQ(link->server.heads.back().flags, QelPacketFlag::Ping | QelPacketFlag::FromClient);
  link.onTask([&] { EXPECT_EQ(link->context.requestManager->requestCount(), 0u); });

  // A server that sets the interval to nothing must not make us send without pause.
  link->context.configManager->commParameter.pingInterval = 0;
  link.pass(1000s);
  EXPECT_LE(link->server.heads.size(), 10u);
  link.onTask([&] { pings = nullptr; });
}

// ---- Pushes.

namespace {

struct PushEar final : QelPushCallback {
  void didReceviedData(const std::string& tag, const std::string& data) override {
    heard.push_back(tag + ":" + data);
  }
  void didRegisterSuccess() override { heard.push_back("registered"); }
  void didRegisterFail(const QelErrorInfos& info) override {
    heard.push_back("failed " + std::to_string(info.sdkCode));
  }
  std::vector<std::string> heard;
};

struct LogOrders final : QelLogUploads {
  void handleLogUploadReq(const NEWZMF_LOG::QelCmdLogUploadReq& request) override {
    orders.push_back(request.filePath);
  }
  void beginUploadLog(const LogUploadInfo&) override {}
  void notifyReceiveSilentPush() override {}
  std::vector<std::string> orders;
};

NEWZMF_LOG::QelCmdLogUploadReq logOrder(const std::string& path) {
  NEWZMF_LOG::QelCmdLogUploadReq order;
  order.filePath = path;
  return order;
}

}  // namespace

TEST_F(Commands, HandOnEachPushOnceAndInOrderAfterAcknowledgingIt) {
  const auto ear = std::make_shared<PushEar>();
  const auto logs = std::make_shared<LogOrders>();
  link->context.logReportManager = logs;
  link->context.configManager->pushTime = 4;
  link.onTask([&] { link->context.pushManager->setPushCallback(ear); });

  NEWPUSHAPI::Push batch{9, {}, "", "echo"};
  batch.msgs = {{9, "late", 0, 0, "t"}, {5, "early", 0, 0, "t"},
                {4, "old", 0, 0, "t"},  {3, "forced", 1, 0, "t"},
                {8, "", 1, 0, "t"},     {7, encoded(logOrder("x")), 0, 0, "qel.logupload"}};
  const auto push = [&](const std::string& command, const std::string& data) {
    link.onTask([&] { link->sessions->receive(link->server.push(command, data, "ticket")); });
  };
  push("qel.push", encoded(batch));
  EXPECT_THAT(ear->heard, ElementsAre("t:forced", "t:early", "t:late"));
  EXPECT_THAT(logs->orders, ElementsAre("x"));
  EXPECT_EQ(link->context.configManager->pushTime, 9u);
  link.pass(1s);
  ASSERT_EQ(link->server.requests.size(), 1u);
  EXPECT_EQ(link->server.requests[0].ServiceCmd, "qel.pushrsp");
  const auto acknowledged = decoded<NEWPUSHAPI::PushRsp>(link->server.requests[0].BusiBuff);
  EXPECT_EQ(acknowledged.pushTime, 9u);
  EXPECT_EQ(acknowledged.echo, "echo");

  // The same batch again brings nothing new but the forced one; damage brings nothing at all.
  ear->heard.clear();
  push("any.command", encoded(batch));
  push("qel.push", "no batch");
  push("qel.logupload", encoded(logOrder("y")));
  EXPECT_THAT(ear->heard, ElementsAre("t:forced"));
  EXPECT_THAT(logs->orders, ElementsAre("x", "y"));
  EXPECT_THAT(link->phone->notifications, ElementsAre("QelUploadLogEvent"));
}

TEST_F(Commands, TakeNoPushThatSomebodyOnTheWayCanWrite) {
  const auto ear = std::make_shared<PushEar>();
  const auto logs = std::make_shared<LogOrders>();
  link->context.logReportManager = logs;
  link.onTask([&] { link->context.pushManager->setPushCallback(ear); });

  NEWPUSHAPI::Push batch{9, {}, "", "echo"};
  batch.msgs = {{9, "forged", 0, 0, "t"}, {9, encoded(logOrder("x")), 0, 0, "qel.logupload"}};
  for (const auto type : {QelEncryptTypeNone, QelEncryptTypeFixedKey, QelEncryptTypeFixedKeyAlt}) {
    for (const char* command : {"qel.push", "any.command", "qel.logupload"}) {
      TestAccessServer::Response forged;
      forged.ServiceCmd = command;
      const bool isLogOrder = forged.ServiceCmd == "qel.logupload";
      forged.BusiBuff = isLogOrder ? encoded(logOrder("y")) : encoded(batch);
      QelPacketHead head;
      head.encryptType = type;
      head.flags = QelPacketFlag::Push;
      link.onTask([&] {
        link->sessions->receive(
            qel::ServerPackets::packResponse(head, link->server.fixedKey, forged));
      });
    }
  }
  EXPECT_THAT(ear->heard, IsEmpty());
  EXPECT_THAT(logs->orders, IsEmpty());
}

TEST_F(Commands, RegisterForPushes) {
  const auto ear = std::make_shared<PushEar>();
  ConfigManager& config = *link->context.configManager;
  config.deviceToken = "token";
  link->server.on("qel.push.register", [&](const Request& request, Reply& reply) {
    const auto wish = decoded<QelCmdPushRegisterReq>(request.BusiBuff);
    EXPECT_EQ(wish.deviceToken, config.sendDeviceToken ? "token" : "");
    EXPECT_EQ(wish.enablePush, config.pushEnabled);
    EXPECT_EQ(wish.pushFlags, 3);
    EXPECT_EQ(wish.scene, 7);
    reply.response.BusiBuff = encoded(QelCmdPushRegisterRsp{{}, "suid2"});
  });
  for (const bool enabled : {true, false}) {
    config.pushEnabled = config.sendDeviceToken = enabled;
    send(QelRequestKind::PushRegister, ear, [](auto& data) {
      data.pushInfo.scene = 7;
      data.pushInfo.disableDetail = true;
    });
    link.pass(1s);
  }
  EXPECT_THAT(ear->heard, ElementsAre("registered", "registered"));
  EXPECT_EQ(link->login->info[Info::Suid], "suid2");
  EXPECT_EQ(link->heartbeats->stops, 2);

  link->server.on("qel.push.register", [](const Request&, Reply& reply) {
    reply.response.BusiBuff = "\x20\x01";  // a number where the text should be
  });
  send(QelRequestKind::PushRegister, ear);
  link.pass(1s);
  EXPECT_EQ(ear->heard.back(), "failed -807");
}
