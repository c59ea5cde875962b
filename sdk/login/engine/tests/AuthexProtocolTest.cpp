#include <gmock/gmock.h>

#include "platform/foundation/NotificationCenter.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/login/engine/AuthexAlert.h"
#include "sdk/login/engine/tests/ScriptedServer.h"
#include "sdk/login/store/log/ErrorLogReport.h"

namespace {

using namespace std::chrono_literals;
using Engine = AuthexProtocol;

const QByteArray kKey = "0123456789abcdef";

MemSig anyTicket() {
  MemSig ticket;
  ticket.sig = "ticket";
  ticket.sigKey = kKey;
  return ticket;
}

QString tagsOf(const TlvList& records) {
  QStringList tags;
  for (const AuthexTlvPtr& record : records) {
    // Whether a machine tells these two is not the engine's affair.
    if (record->wTlvT != 0x187 && record->wTlvT != 0x190)
      tags << QString::number(record->wTlvT, 16);
  }
  return tags.join(' ');
}

class AuthexProtocolTest : public ScriptedServerTest {
 protected:
  std::string exchange(uint32_t appid = 1001, uint32_t subAppid = 1) {
    return phone.step([&](Engine& engine) {
      engine.resetProtocol();
      engine.setSrcAppid(1, 1, appid, subAppid);
      return engine.exchangeSig(anyTicket());
    });
  }
  static TlvList inTicketBlock(TlvList records) {
    TlvList outer;
    outer.addBytes(0x119, AuthexUlvoEncrypt(Fields::write(records), kKey));
    return outer;
  }
};

TEST_F(AuthexProtocolTest, EachStepSendsItsRecordsInOrder) {
  const MemSig t = anyTicket();
  const struct {
    std::vector<uint16_t> stored;
    std::function<Engine::StepResult(Engine&)> start;
    uint16_t subCommand;
    const char* tags;
  } cases[] = {
      {{},
       [&](Engine& e) { return e.loginWithPasswd(t, {}, 1); },
       0x9,
       "100 107 116 142 16e 147 144 145 18 141 106 191"},
      {{0x104, 0x112, 0x166, 0x511, 0x318, 0x8, 0x177, 0x400},
       [&](Engine& e) { return e.loginWithPasswd(t, "sig", 1); },
       0x9,
       "104 166 112 142 511 16e 147 318 144 145 18 141 106 16a 8 177 400 191"},
      {{0x104},
       [&](Engine& e) { return e.loginWithPasswd(t, {}, 32); },
       0x9,
       "104 100 107 116 142 16e 147 144 145 18 185 141 106 191"},
      {{0x104, 0x2, 0x8}, &Engine::checkPic, 0x2, "104 2 8 116"},
      {{0x104, 0x2, 0x193}, &Engine::checkPic, 0x2, "104 193 116"},
      {{0x104}, &Engine::refreshPic, 0x3, "104 116"},
      {{0x112}, &Engine::nameToUin, 0x4, "100 107 116 112 128 191"},
      {{0x104, 0x123}, [](Engine& e) { return e.checkChallenge(1); }, 0x6, "104 123"},
      {{0x104, 0x174, 0x17C, 0x198, 0x401}, &Engine::checkSmsCode, 0x7, "104 174 17c 116 198 401"},
      {{0x104, 0x174, 0x17A, 0x197}, &Engine::refreshSmsCode, 0x8, "104 17a 174 116 197"},
      {{},
       [&](Engine& e) { return e.exchangeSig(t); },
       0xA,
       "100 142 16e 147 144 145 116 18 141 10a"},
      {{},
       [&](Engine& e) { return e.exchangeSigByD2(t, t); },
       0xB,
       "100 10a 143 116 142 16e 147 144"},
      {{0x148, 0x153},
       [&](Engine& e) { return e.quickLogin(t, "sig"); },
       0xD,
       "106 16e 147 144 100 116 142 145 18 141 16a"},
      {{0x400},
       [&](Engine& e) { return e.exchangeSigWithNoPicSig(t, "sig"); },
       0xF,
       "100 142 16e 147 144 107 145 116 18 141 106 16a 400"},
      {{}, &Engine::checkSmsVerifyLoginAccount, 0x11, "100 116 142 145"},
      {{0x127, 0x184}, &Engine::checkSmsVerifyLoginCode, 0x12, "127 184 116 142"},
      {{0x104}, &Engine::refreshSmsVerifyLoginCode, 0x13, "104 116"},
      {{0x104, 0x401}, &Engine::negotiateSecGUID, 0x14, "104 116 401"},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.tags);
    ASSERT_EQ(phone.step([&](Engine& engine) {
      engine.resetProtocol();
      for (const uint16_t tag : one.stored)
        engine.addBasicTlv(AuthexTlvFactory::initTlvWithTag(tag));
      return one.start(engine);
    }),
              "success");
    EXPECT_EQ(requests.back().body.wSubCmd, one.subCommand);
    EXPECT_EQ(tagsOf(requests.back().body.tlvs).toStdString(), one.tags);
  }
}

TEST_F(AuthexProtocolTest, TheDeviceAddsWhatItKnows) {
  ASSERT_EQ(phone.step([](Engine& engine) {
    platform::NetworkFacts::set({.ssid = "home", .bssid = "1:2:3:4:5:6"});
    EXPECT_TRUE(AuthexPlatformInfo::shared()->config.setKsidToConfig("ksid", "700100"));
    EnginePhone::begin(engine);
    engine.basicTlvToFill<AuthexTlv_0x100>().dwGetSig |= 0x800000;
    engine.basicTlvToFill<AuthexTlv_0x511>();
    EXPECT_FALSE(engine.setOtherAppidList(std::vector<uint32_t>(11, 1), 0x400));
    return engine.exchangeSig(anyTicket());
  }),
            "success");
  const TlvList& sent = requests.back().body.tlvs;
  EXPECT_EQ(tagsOf(sent), "108 100 142 511 16e 147 144 145 116 18 141 202 10a 201");
  EXPECT_EQ(sent.find<AuthexTlv_0x141>()->sOperator, "Unknown");
  TlvList inner;
  ASSERT_TRUE(Fields::read(AuthexUlvoDecrypt(sent.bytes(0x144), kKey).value(), inner));
  EXPECT_EQ(tagsOf(inner), "128 124 511");
}

TEST_F(AuthexProtocolTest, ReplyCodesReachTheSessionAsTheirVerdicts) {
  const struct {
    uint8_t code;
    const char* end;
    int actionType = 0;
    uint16_t errorCode = 0;
  } cases[] = {{2, "picture"},
               {3, "challenge"},
               {204, "device secret"},
               {208, "login sms"},
               {1, "failed 16", 1, 18},
               {6, "failed 19", 0, 18},
               {7, "failed 19", 0, 18},
               {10, "failed 1", 0, 18},
               {155, "failed 16", 1, 18},
               {160, "failed 19", 0, 18},
               {161, "error 18", 0, 18},
               {163, "error 163", 0, 163},
               {180, "failed 256", 0, 256},
               {216, "error 216", 0, 81},
               {220, "error 220"}};
  for (const auto& [code, end, actionType, errorCode] : cases) {
    SCOPED_TRACE(int{code});
    answerWith(code);
    phone.session->error = {};
    EXPECT_EQ(exchange(), end);
    EXPECT_EQ(phone.engine->replyCodeActionType(), actionType);
    EXPECT_EQ(phone.session->error.wErrorCode, errorCode);
  }
}

TEST_F(AuthexProtocolTest, TheServersOwnWordsTakeThePlaceOfOurs) {
  TlvList records;
  auto& words = records.add<AuthexTlv_0x146>();
  words.wErrorCode = 77;
  words.sErrorMsg = "frozen";
  answerWith(1, records);
  EXPECT_EQ(exchange(), "failed 16");
  EXPECT_EQ(phone.session->error.wErrorCode, 77);
  EXPECT_EQ(phone.session->error.sErrorMsg, "frozen");

  answerWith(1);
  EXPECT_EQ(phone.step([](Engine& engine) { return engine.exchangeSig(anyTicket()); }),
            "failed 16");
  EXPECT_EQ(phone.session->error.wErrorCode, 18) << "the words were for the refusal before";
}

TEST_F(AuthexProtocolTest, TicketsAreFiledByApplicationAndOtherRecordsActAtOnce) {
  TlvList block;
  block.addBytes(0x10A, "tgt");
  block.add<AuthexTlv_0x125>();
  block.add<AuthexTlv_0x113>().dwUin = 42;
  block.add<AuthexTlv_0x130>().dwTime = static_cast<uint32_t>(machine.clock().wallSeconds() + 600);
  auto& tip = block.add<AuthexTlv_0x149>();
  tip.wTipsType = 1;
  tip.sOtherInfo = "http://tip";
  answerWith(0, inTicketBlock(block));
  std::optional<platform::Observer> observer;
  QString link;
  phone.run([&] {
    observer.emplace().observe(kAuthexShowAlert, [&](const platform::Notification& alert) {
      link = alert.value("url").toString();
    });
  });

  ASSERT_EQ(exchange(715'019'303, 5), "success");
  EXPECT_TRUE(phone.engine->sigTlvDictByTag(0x10A).contains(715'019'303));
  EXPECT_TRUE(phone.engine->sigTlvDictByTag(0x125).contains(5));
  EXPECT_EQ(phone.engine->pkgHeadUin(), 42u);
  EXPECT_FALSE(phone.engine->basicTlvByTag(0x130));
  EXPECT_TRUE(machine.runUntil([&] { return link == "http://tip"; }, 2s));
  phone.run([&] {
    EXPECT_NEAR(AuthexPlatformInfo::shared()->dwDiffTime, 600, 1);
    observer.reset();
  });
}

TEST_F(AuthexProtocolTest, ADamagedReplyEndsTheStepWithoutAResend) {
  const auto with = [](uint16_t tag, const QByteArray& value) {
    TlvList records;
    records.addBytes(tag, value);
    return [records](const Request& request) { return request.reply(0, records); };
  };
  const std::function<QByteArray(const Request&)> damages[] = {
      [](const Request& r) { return r.reply(0).replace(0, 1, "\x01"); },
      [](const Request& r) { return r.reply(0).replace(1, 2, QByteArray("\0\x05", 2)); },
      [](const Request& r) { return r.reply(0).chopped(1) + 'x'; },
      [](const Request& r) { return ReplyFrame::seal(r.frame.head, "another key", kKey); },
      [](const Request& r) { return r.reply(QByteArray("\0\x09", 2)); },
      with(0x119, QByteArray(16, 'x')),
      with(0x161, QByteArray("\0\x01", 2)),
      with(0x183, "short"),
  };
  for (const auto& damage : damages) {
    script = damage;
    requests.clear();
    EXPECT_EQ(exchange(), "failed 6");
    EXPECT_EQ(requests.size(), 1u);
    EXPECT_EQ(phone.session->exchanges.back().wRst, -2006);
  }
}

TEST_F(AuthexProtocolTest, ALostStepGoesOutFourTimesOverBothTransportsInTurn) {
  script = [](const Request&) { return QByteArray(); };
  for (const bool closes : {false, true}) {
    closesAfterReply = closes;
    requests.clear();
    EXPECT_EQ(phone.logIn("secret"), "failed 1");
    ASSERT_EQ(requests.size(), 4u);
    for (size_t i = 0; i < 4; ++i) EXPECT_EQ(requests[i].byHttp, i % 2 == 1);
    EXPECT_EQ(phone.session->retryHost.size(), 4);
  }
}

TEST_F(AuthexProtocolTest, AnAnswerToADemandIsNotSentTwice) {
  closesAfterReply = true;
  script = [](const Request&) { return QByteArray(); };
  EXPECT_EQ(phone.step([](Engine& engine) {
    engine.addBasicBytes(0x104, "context");
    return engine.refreshPic();
  }),
            "failed 1");
  EXPECT_EQ(requests.size(), 1u);
}

TEST_F(AuthexProtocolTest, AnHttpAnswerThatIsRefusedOrShortCountsAsALoss) {
  network->setConditions({.answer = runtime::SimulatedNetwork::Answer::refuse});
  for (const qsizetype kept : {5, 20}) {
    script = [kept](const Request& request) { return request.reply(0).first(kept); };
    EXPECT_EQ(exchange(), "failed 1");
    EXPECT_THAT(phone.session->exchanges.back().acErrorStr.toStdString(),
                testing::HasSubstr("-452"));
  }
  answerWith(0);
  httpStatus = 404;
  EXPECT_EQ(exchange(), "failed 1");
  httpStatus = 200;
  EXPECT_EQ(exchange(), "success");
  EXPECT_TRUE(requests.back().byHttp);
}

TEST_F(AuthexProtocolTest, AnotherLoginThatSwitchesTheTransportLeavesThisOneAlone) {
  EXPECT_EQ(phone.step([](Engine& engine) {
    const auto result = engine.exchangeSig(anyTicket());
    AuthexPlatformInfo::shared()->stServerinfo.switchNetworkType();
    return result;
  }),
            "success");
  EXPECT_EQ(requests.size(), 1u);
}

TEST_F(AuthexProtocolTest, TheNextStartBeginsWithTheServerThatTheReplyNamed) {
  TlvList records;
  auto& next = records.add<AuthexTlv_0x173>();
  next.sBinHost = "10.0.0.1";
  next.wBinPort = 8080;
  answerWith(0, records);
  ASSERT_EQ(phone.step([](Engine& engine) {
    platform::NetworkFacts::set({.status = platform::NetworkFacts::cellular});
    return engine.exchangeSig(anyTicket());
  }),
            "success");
  phone.restart();
  phone.run([] { platform::NetworkFacts::set({.status = platform::NetworkFacts::cellular}); });
  ASSERT_EQ(exchange(), "success");
  EXPECT_EQ(phone.session->exchanges.back().wPort, 8080);
}

TEST_F(AuthexProtocolTest, ASilentNoticeServiceHoldsAFailureForTenSecondsAtMostAndOnce) {
  TlvList records;
  auto& terms = records.add<AuthexTlv_0x508>();
  terms.cFlag = 1;
  terms.dwTimeout = 4'000'000'000;
  terms.buf = "echo";
  answerWith(1, records);
  const int64_t start = machine.clock().monotonicMs();
  EXPECT_EQ(exchange(), "failed 16");
  EXPECT_EQ(phone.step([](Engine& engine) { return engine.exchangeSig(anyTicket()); }),
            "failed 16");
  EXPECT_NEAR(static_cast<double>(machine.clock().monotonicMs() - start), 10'500, 500);

  ASSERT_EQ(otherPosts.size(), 1u);
  const NoticeRequest asked = unpackNoticeRequest(otherPosts[0].body).value();
  EXPECT_EQ(asked[0x2], "echo");
  EXPECT_EQ(asked[0x200].first(12).toHex(), "0a000001000003e900000001");
  EXPECT_EQ(asked[0x200].last(9).toHex(), "0810000a0000000001");

  EXPECT_EQ(exchange(), "failed 16");
  EXPECT_EQ(otherPosts.back().url, "http://b/msg");

  phone.run([&] {
    phone.engine->resetProtocol();
    phone.engine->exchangeSig(anyTicket());
  });
  machine.runFor(2s);
  const int64_t asking = machine.clock().monotonicMs();
  phone.run([] {});
  EXPECT_LT(machine.clock().monotonicMs() - asking, 100) << "other logins go on meanwhile";
}

TEST_F(AuthexProtocolTest, ALogThatIsWantedOnWifiStaysOnMobileData) {
  TlvList records;
  auto& wanted = records.add<AuthexTlv_0x150>();
  wanted.dwBitmap = 1;
  wanted.cNet = 1;
  answerWith(0, records);
  for (const auto status : {platform::NetworkFacts::cellular, platform::NetworkFacts::wifi}) {
    phone.run([&] {
      platform::NetworkFacts::set({.status = status});
      ErrorLogReport::singleton()->syncLog();
    });
    ASSERT_EQ(exchange(), "success");
    machine.runFor(10s);
    EXPECT_EQ(otherPosts.size(), status == platform::NetworkFacts::wifi ? 1u : 0u);
  }
  answerWith(0);
  ASSERT_EQ(phone.step([](Engine& engine) { return engine.exchangeSig(anyTicket()); }), "success");
  machine.runFor(10s);
  EXPECT_EQ(otherPosts.size(), 1u) << "the next reply does not want it";
}

TEST_F(AuthexProtocolTest, TheAdapterServesReadsFromAFrameThatWasPostedWithoutIt) {
  struct Reader : SocketNetworkAdapterProtocol {
    QList<QByteArray> reads;
    void didReadData(const QByteArray& data, int64_t) override { reads << data; }
  };
  const auto reader = std::make_shared<Reader>();
  script = [](const Request&) { return QByteArray("headrest"); };
  std::shared_ptr<SocketNetworkAdapter> adapter;
  NQFConnect connection;
  phone.run([&] {
    adapter = std::make_shared<SocketNetworkAdapter>(reader);
    adapter->readDataToLength(4, 10, 1);
    connection.sendData(RequestFrame{.randomKey = kKey, .body = "any"}.seal({}), 10, adapter);
  });
  machine.runFor(1s);
  phone.run([&] { adapter->readDataToLength(4, 10, 2); });
  EXPECT_EQ(reader->reads, (QList<QByteArray>{"head", "rest"}));
}

}  // namespace
