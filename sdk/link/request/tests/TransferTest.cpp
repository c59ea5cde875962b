#include <gmock/gmock.h>

#include "sdk/link/config/ConfigManager.h"
#include "sdk/link/core/NotificationCenter.h"
#include "sdk/link/request/QelRequestManager.h"
#include "sdk/link/request/QelRequestMonitor.h"
#include "sdk/link/request/testing/SimulatedLink.h"

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using Fate = TestSessions::Fate;
using Reply = TestAccessServer::Reply;
using Request = TestAccessServer::Request;

namespace {

const std::string kClipCommand = "zelvar.clip_board.13001";

class Transfer : public testing::Test {
 protected:
  Transfer() {
    link.onTask([&] { link->sessions->connect(); });
  }

  std::shared_ptr<TransferRecorder> send(const std::string& data,
                                         const std::function<void(QelRequestData&)>& change = {}) {
    std::shared_ptr<TransferRecorder> recorder;
    link.onTask([&] {
      recorder = link->transfer(kClipCommand, data, [&](QelRequestData& request) {
        request.timeout = 30s;
        if (change) change(request);
      });
    });
    return recorder;
  }
  size_t living() {
    size_t count = 0;
    link.onTask([&] { count = link->context.requestManager->requestCount(); });
    return count;
  }
  void expectFailure(const TransferRecorder& recorder, int sdkCode) {
    EXPECT_EQ(recorder.successes, 0);
    EXPECT_EQ(recorder.failures, 1);
    EXPECT_EQ(recorder.error.sdkCode, sdkCode);
    EXPECT_EQ(living(), 0u);
  }

  base::testing::QuietLog quiet;
  SimulatedLink link;
};

}  // namespace

TEST_F(Transfer, BringsTheAnswerOfEverySize) {
  std::string large(524'288, '\0');
  for (size_t i = 0; i < large.size(); ++i) large[i] = static_cast<char>(i * i >> 7);
  for (const std::string& data : {std::string("x"), std::string("a few words"), large}) {
    const auto recorder = send(data);
    link.pass(1s);
    EXPECT_EQ(recorder->successes, 1);
    EXPECT_TRUE(recorder->received == data);
  }
  EXPECT_EQ(living(), 0u);
  EXPECT_EQ(link->reports->reports.back().cmd, kClipCommand);
  EXPECT_EQ(link->reports->reports.back().ret, 0);
}

TEST_F(Transfer, SaysOncePerConnectionWhoTheClientIs) {
  // The server allows it with its first response; the next packet is remembered.
  for (const char* data : {"1", "2", "3"}) {
    send(data);
    link.pass(1s);
  }
  ASSERT_EQ(link->server.requests.size(), 3u);
  EXPECT_EQ(link->server.heads[1].plainLength, link->server.heads[0].plainLength);
  EXPECT_LT(link->server.heads[2].plainLength, link->server.heads[0].plainLength);
  EXPECT_EQ(link->server.requests[2].Puv, "V1_IPH");

  // A server that has forgotten asks, and is told.
  link->server.forgetClient();
  const auto recorder = send("4");
  link.pass(1s);
  EXPECT_EQ(recorder->successes, 1);
  EXPECT_EQ(link->server.heads.size(), 5u);
}

TEST_F(Transfer, WaitsForASession) {
  link.onTask([&] { link->sessions->disconnect(); });
  const auto recorder = send("data");
  link.pass(10s);
  EXPECT_EQ(recorder->successes + recorder->failures, 0);
  link.onTask([&] { link->sessions->connect(); });
  link.pass(1s);
  EXPECT_EQ(recorder->received, "data");
}

TEST_F(Transfer, FailsAtOnceWithoutANetwork) {
  link->phone->facts["networkstatus"] = "1";
  const auto recorder = send("data");
  expectFailure(*recorder, -602);
  EXPECT_THAT(link->sessions->reachability, ElementsAre(false));
}

TEST_F(Transfer, IsWrittenAgainOnceAndNeverAfterItWasWrittenUnlessAllowed) {
  const struct {
    std::vector<Fate> fates;
    int retries;
    int sdkCode;  // 0 for success
  } cases[] = {
      {{Fate::writeFails}, 0, 0},
      {{Fate::writeFails, Fate::writeFails}, 0, -605},
      {{Fate::writeFails, Fate::writeFails}, 1, 0},
      {{Fate::breaksBeforeWrite}, 0, 0},
      {{Fate::breaksAfterWrite}, 0, -808},
      {{Fate::breaksAfterWrite}, 1, 0},
  };
  link->sessions->reconnectsAfter = 500ms;
  for (const auto& c : cases) {
    auto fates = c.fates;
    link->sessions->fate = [&] {
      if (fates.empty()) return Fate::written;
      const Fate next = fates.front();
      fates.erase(fates.begin());
      return next;
    };
    const auto recorder = send("data", [&](auto& request) { request.retryCnt = c.retries; });
    link.pass(5s);
    if (c.sdkCode) {
      expectFailure(*recorder, c.sdkCode);
    } else {
      EXPECT_EQ(recorder->successes, 1);
      EXPECT_EQ(recorder->failures, 0);
    }
    link->sessions->fate = [] { return Fate::written; };
    link.pass(5s);
  }
}

TEST_F(Transfer, TellsWhetherItTimedOutBeforeOrAfterItWasWritten) {
  link->server.on(kClipCommand, [](const Request&, Reply& reply) { reply.silent = true; });
  const auto written = send("data");
  link.pass(29s);
  EXPECT_EQ(written->failures, 0);
  link.pass(2s);
  expectFailure(*written, -622);

  link.onTask([&] { link->sessions->disconnect(); });
  const auto waiting = send("data");
  link.pass(31s);
  expectFailure(*waiting, -621);
  EXPECT_EQ(link->sessions->cancelled.size(), 2u);
}

TEST_F(Transfer, ATimeLimitOfZeroMeansTheUsualOne) {
  link->server.on(kClipCommand, [](const Request&, Reply& reply) { reply.delay = 50s; });
  const auto recorder = send("data", [](auto& request) { request.timeout = 0ms; });
  link.pass(51s);
  EXPECT_EQ(recorder->successes, 1);
}

TEST_F(Transfer, ReportsRefusals) {
  const struct {
    int16_t qelCode;
    int16_t bizCode;
    std::string body;
    int sdkCode;
    int publicCode;
  } cases[] = {
      {1054, 0, "x", -810, 11},  {2450, 0, "x", -804, 11},   {1925, 0, "x", -915, 11},
      {10001, 0, "x", 0, 10001}, {0, 11001, "x", -5069, 10}, {0, -5069, "x", -5069, 10},
      {0, 0, "", -807, 9},       {1052, 0, "x", -603, 11},   {3020, 0, "x", -603, 11},
  };
  for (const auto& c : cases) {
    link->server.on(kClipCommand, [&](const Request&, Reply& reply) {
      reply.response.QelCode = c.qelCode;
      reply.response.BizCode = c.bizCode;
      reply.response.BusiBuff = c.body;
    });
    const auto recorder = send("data");
    link.pass(1s);
    expectFailure(*recorder, c.sdkCode);
    EXPECT_EQ(recorder->error.cloudQelCode, c.publicCode) << c.qelCode;
  }
  EXPECT_EQ(link->login->relogins.size(), 2u);
}

TEST_F(Transfer, SaysWhyTheUserHasToLogInAgain) {
  link.onTask([&] { link->context.configManager->loginConfig.reLoginMsg = "configured"; });
  for (const std::string words : {"", "the server's"}) {
    link->server.on(kClipCommand, [&](const Request&, Reply& reply) {
      reply.response.QelCode = 1052;
      reply.response.QelMsg = words;
    });
    send("data");
    link.pass(1s);
  }
  EXPECT_THAT(link->login->relogins, ElementsAre("configured", "the server's"));
}

TEST_F(Transfer, TellsThePhoneWhenTheAccountMayNotUseThisVersion) {
  link->server.on(kClipCommand, [](const Request&, Reply& reply) {
    qelgask::UniAttribute extra;
    extra.put("app_dl_url", std::string("http://store/app"));
    reply.response.QelCode = 1915;
    reply.response.Extra = extra.encode();
  });
  const auto recorder = send("data");
  link.pass(1s);
  EXPECT_THAT(link->phone->notifications, ElementsAre("QelUinNotInWhiteList"));
  EXPECT_EQ(std::get<std::string>(link->phone->lastPayload["APPURL"]), "http://store/app");
  link.pass(30s);
  expectFailure(*recorder, -622);
}

TEST_F(Transfer, ACancelledRequestHearsNothingMore) {
  std::shared_ptr<TransferRecorder> recorder;
  link.onTask([&] {
    recorder = link->transfer(kClipCommand, "data");
    link->context.requestManager->cancelAllRequest();
  });
  link.pass(60s);
  EXPECT_EQ(recorder->successes + recorder->failures, 0);
  EXPECT_EQ(living(), 0u);
}

// ---- Responses in pieces.

TEST_F(Transfer, TakesAnAnswerInPieces) {
  link->server.on(kClipCommand, [](const Request&, Reply& reply) {
    reply.response.BusiBuff.clear();
    reply.pieces = {"one ", "two ", "three"};
  });
  const auto recorder = send("data", [](auto& request) { request.canRecvTLV = true; });
  link.pass(1s);
  EXPECT_EQ(recorder->received, "one two three");
  EXPECT_EQ(recorder->successes, 1);
  EXPECT_EQ(living(), 0u);
  std::vector<std::string> reported;
  for (const auto& report : link->reports->reports) reported.push_back(report.cmd);
  EXPECT_THAT(reported,
              ElementsAre(kClipCommand + "_tlvindex1", kClipCommand + "_tlvindex2", kClipCommand));
}

TEST_F(Transfer, AnAnswerWithAHoleInItIsNoSuccess) {
  link->login->needsKey = true;
  link->login->info = {{QelLoginInfoType::B2, "ticket"},
                       {QelLoginInfoType::B2Key, "0123456789abcdef"}};
  link->server.tickets["ticket"] = "0123456789abcdef";
  link->server.on(kClipCommand, [](const Request&, Reply& reply) {
    reply.response.BusiBuff.clear();
    reply.pieces = {"one", "two", "three"};
  });
  int frames = 0;
  link->sessions->damage = [&](std::string& bytes) {
    if (++frames == 3) bytes.back() ^= 1;  // the second piece
  };
  const auto recorder = send("data", [](auto& request) { request.canRecvTLV = true; });
  link.pass(1s);
  EXPECT_EQ(recorder->received, "one");
  expectFailure(*recorder, -604);
}

// ---- Keys and tokens.

TEST_F(Transfer, WaitsForItsKeyAndNeverGoesUnderTheOneThatEverybodyHas) {
  link->login->needsKey = true;
  link->login->renewed = {{QelLoginInfoType::B2, "ticket"},
                          {QelLoginInfoType::B2Key, "0123456789abcdef"}};
  link->server.tickets["ticket"] = "0123456789abcdef";
  const auto recorder = send("data");
  EXPECT_THAT(link->server.heads, IsEmpty());
  link.pass(1s);
  EXPECT_EQ(recorder->successes, 1);
  EXPECT_EQ(link->server.heads.at(0).encryptType, QelEncryptTypeB2);
  EXPECT_EQ(link->server.heads.at(0).ticket, "ticket");
}

TEST_F(Transfer, RenewsAnExpiredKeyOnceAndIsStillAnswered) {
  link->login->needsKey = true;
  link->login->info = {{QelLoginInfoType::B2, "old"},
                       {QelLoginInfoType::B2Key, "0123456789abcdef"}};
  link->login->renewed = {{QelLoginInfoType::B2, "new"},
                          {QelLoginInfoType::B2Key, "fedcba9876543210"}};
  link->server.tickets = {{"old", "0123456789abcdef"}, {"new", "fedcba9876543210"}};
  link->server.on(kClipCommand, [&](const Request&, Reply& reply) {
    if (link->server.heads.back().ticket == "old") reply.response.QelCode = 1065;
  });
  const auto first = send("first");
  const auto second = send("second");
  link.pass(2s);
  EXPECT_EQ(first->successes, 1);
  EXPECT_EQ(second->successes, 1);
  EXPECT_EQ(link->server.heads.size(), 4u);
}

TEST_F(Transfer, AKeyThatStaysDeadDoesNotMakeItSendForEver) {
  link->login->needsKey = true;
  link->login->info = {{QelLoginInfoType::B2, "old"},
                       {QelLoginInfoType::B2Key, "0123456789abcdef"}};
  link->login->renewed = link->login->info;
  link->server.tickets = {{"old", "0123456789abcdef"}};
  for (const int16_t code : {1065, 1053}) {
    link->server.heads.clear();
    link->server.on(kClipCommand,
                    [&](const Request&, Reply& reply) { reply.response.QelCode = code; });
    const auto recorder = send("data");
    link.pass(20s);
    EXPECT_EQ(recorder->failures, 1);
    EXPECT_EQ(recorder->error.qelCode, code);
    EXPECT_EQ(link->server.heads.size(), 2u);
  }
}

TEST_F(Transfer, AResendAfterARefusalCarriesTheFullIdentification) {
  for (const char* data : {"1", "2", "3"}) {
    send(data);
    link.pass(1s);
  }
  link->server.on(kClipCommand,
                  [&](const Request&, Reply& reply) { reply.response.QelCode = 1065; });
  send("4");
  link.pass(5s);
  const auto& heads = link->server.heads;
  ASSERT_EQ(heads.size(), 5u);
  EXPECT_LT(heads[3].plainLength, heads[0].plainLength);
  EXPECT_EQ(heads[4].plainLength, heads[0].plainLength);
}

TEST_F(Transfer, RenewsAnExpiredAccessToken) {
  link->login->tokenType = 193;
  link->server.on(kClipCommand, [](const Request& request, Reply& reply) {
    if (request.Token.Token == "token 0") reply.response.QelCode = 1952;
  });
  const auto recorder = send("data");
  link.pass(1s);
  EXPECT_EQ(recorder->successes, 1);
  EXPECT_EQ(link->login->tokenRenewals, 1);
}

// ---- What comes unasked.

TEST_F(Transfer, TakesNoPingAnswerAndNoStrangersAnswer) {
  link->server.on(kClipCommand, [](const Request&, Reply& reply) { reply.delay = 10s; });
  const auto recorder = send("data");
  QelPacketHead forged;
  forged.seqNo = 1;
  forged.flags = QelPacketFlag::Ping;
  link.onTask([&] { link->sessions->receive(qel::ServerPackets::packResponse(forged, "", {})); });
  forged.flags = 0;
  TestAccessServer::Response other;
  other.ServiceCmd = "zelvar.other.1";
  other.BusiBuff = "forged";
  link.onTask(
      [&] { link->sessions->receive(qel::ServerPackets::packResponse(forged, "", other)); });
  EXPECT_EQ(recorder->successes + recorder->failures, 0);
  link.pass(11s);
  EXPECT_EQ(recorder->received, "data");
}

TEST_F(Transfer, TakesNoAnswerThatSomebodyOnTheWayCanWrite) {
  link->login->needsKey = true;
  link->login->info = {{QelLoginInfoType::B2, "ticket"},
                       {QelLoginInfoType::B2Key, "0123456789abcdef"}};
  link->server.tickets["ticket"] = "0123456789abcdef";
  link->server.on(kClipCommand, [](const Request&, Reply& reply) { reply.delay = 10s; });
  const auto recorder = send("data");

  QelPacketHead head;
  head.seqNo = 1;
  TestAccessServer::Response forged;
  forged.Seq = 1;
  forged.ServiceCmd = kClipCommand;
  forged.BusiBuff = "forged";
  const auto receive = [&](const std::string& key) {
    link.onTask(
        [&] { link->sessions->receive(qel::ServerPackets::packResponse(head, key, forged)); });
  };
  for (const int16_t code : {0, 1903}) {
    forged.QelCode = code;
    for (const auto type :
         {QelEncryptTypeNone, QelEncryptTypeFixedKey, QelEncryptTypeFixedKeyAlt}) {
      head.encryptType = type;
      receive(link->server.fixedKey);
    }
  }
  // What the server has answered to another request, with this one's number in the head.
  head.encryptType = QelEncryptTypeB2;
  forged.QelCode = 0;
  forged.Seq = 7;
  receive("0123456789abcdef");
  EXPECT_EQ(recorder->successes + recorder->failures, 0);
  EXPECT_THAT(link->login->relogins, IsEmpty());
  link.pass(11s);
  EXPECT_EQ(recorder->received, "data");
}

TEST_F(Transfer, AsksForAnotherSessionWhenRequestsTimeOutOnThisOne) {
  struct Watched final : QelWatchedSession {
    QelSessionType sessionType() const override { return type; }
    bool isBeingReplaced() const override { return false; }
    void incReqTimeoutCnt() override { ++timeouts; }
    void clearReqTimeoutCnt() override { timeouts = 0; }
    bool reachLimit() const override { return timeouts > 0; }
    QelSessionType type = QelSessionType::Normal;
    int timeouts = 0;
  };
  link->sessions->watched = std::make_shared<Watched>();
  link->server.on(kClipCommand, [](const Request&, Reply& reply) { reply.silent = true; });
  send("data");
  link.pass(31s);
  EXPECT_EQ(link->sessions->renewals, 1);

  link.onTask([&] { link->context.requestMonitor->renewSessionResult(true); });
  link->server.on(kClipCommand, [](const Request&, Reply&) {});
  for (int i = 0; i < 3; ++i) {
    send("data");
    link.pass(1s);
  }
  std::vector<std::string> details;
  for (const auto& report : link->reports->reports) {
    if (report.ret == -10) details.push_back(report.detail);
  }
  EXPECT_THAT(details, ElementsAre("reConnect reqOk:3"));

  // When they time out on the new one too, all begins anew; the request still ends as timed out.
  std::static_pointer_cast<Watched>(link->sessions->watched)->type = QelSessionType::Renew;
  link->sessions->reconnectsAfter = 100ms;
  link->server.on(kClipCommand, [](const Request&, Reply& reply) { reply.silent = true; });
  const auto recorder = send("data", [](auto& request) { request.retryCnt = 1; });
  link.pass(31s);
  expectFailure(*recorder, -622);
}

TEST_F(Transfer, TellsWhenTheLinkHasKeptFailing) {
  link->server.on(kClipCommand, [](const Request&, Reply& reply) { reply.silent = true; });
  const auto disabled = [&] {
    bool result = false;
    link.onTask([&] { result = link->context.requestMonitor->needDisableQel(); });
    return result;
  };
  send("data");
  link.pass(31s);
  EXPECT_FALSE(disabled());
  link.pass(150s);
  send("data");
  link.pass(31s);
  EXPECT_TRUE(disabled());
  link.pass(180s);
  EXPECT_FALSE(disabled());
}
