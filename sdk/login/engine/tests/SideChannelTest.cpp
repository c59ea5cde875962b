#include "sdk/login/engine/DevLockCmd.h"
#include "sdk/login/engine/StoringCommands.h"
#include "sdk/login/engine/testing/ChannelClient.h"
#include "sdk/login/engine/tests/ScriptedServer.h"

namespace {

using namespace std::chrono_literals;

const QByteArray kChannelKey = "0123456789abcdef";

class SideChannelTest : public ScriptedServerTest {
 protected:
  ~SideChannelTest() override {
    phone.run([this] { channel.reset(); });
  }
  bool ends(size_t count) {
    return machine.runUntil([&] { return client->results.size() >= count; }, 1min);
  }
  void answerTransport(const TransportReply& reply) {
    script = [reply](const Request& r) { return r.reply(Fields::write(TransportReply(reply))); };
  }
  TransportRequest carried(size_t index) const {
    TransportRequest request;
    EXPECT_TRUE(Fields::read(requests.at(index).frame.body, request));
    return request;
  }
  static MemSig ticket(const char* name, const QByteArray& sig) {
    MemSig made;
    made.sigName = name;
    made.dwAppid = 7;
    made.sig = sig;
    made.sigKey = kChannelKey;
    return made;
  }

  const std::shared_ptr<ChannelClient> client = std::make_shared<ChannelClient>();
  std::shared_ptr<AuthexTranSdk> channel = std::make_shared<AuthexTranSdk>(client);
};

TEST_F(SideChannelTest, ARequestUnderATicketIsEncryptedWithItsKeyBothWays) {
  answerTransport({0, transportUnderTicket, AuthexUlvoEncrypt("answer", kChannelKey)});
  phone.run([&] {
    EXPECT_EQ(channel->sendToAuthexTran("12345", 7, 505, "data"), AuthexTranSdk::noTicket);
    AuthexPlatformInfo::shared()->tickets.change(
        12345, [](MemUserAppidSig& user) { user.userSigList.setMemSig(ticket("ST", "st")); });
    EXPECT_EQ(channel->sendToAuthexTran("12345", 7, 505, QByteArray(32'000, 'x')),
              AuthexTranSdk::notBuilt);
    EXPECT_EQ(channel->sendToAuthexTran("12345", 7, 505, "data"), AuthexTranSdk::sent);
    EXPECT_EQ(channel->sendToAuthexTran("12345", 7, 505, "data"), AuthexTranSdk::busy);
  });
  ASSERT_TRUE(ends(1));
  EXPECT_EQ(client->payload, "answer");
  EXPECT_EQ(carried(0).ticket, "st");
  EXPECT_EQ(AuthexUlvoDecrypt(carried(0).inner, kChannelKey)->mid(4), "data");

  answerTransport({0, transportUnderTicket, "not under the key"});
  phone.run([&] { channel->sendToAuthexTran("12345", 7, 505, "data"); });
  ASSERT_TRUE(ends(2));
  EXPECT_EQ(client->results.back(), 16);
  EXPECT_EQ(client->message, "rsp pkg error");
}

TEST_F(SideChannelTest, OnlyTheRepeatFromInsideTheCallbackGoesWithoutTheKeyExchange) {
  const QByteArray waiver = QByteArray::fromHex("000101720001aa");
  answerTransport({180, transportPlain, waiver});
  const auto send = [&] { EXPECT_EQ(channel->sendToAuthexTranECDH(0, 95, "data"), 0); };
  client->onFailure = [&](int) { client->results.size() == 1 ? send() : void(); };
  phone.run(send);
  ASSERT_TRUE(ends(2));
  phone.run(send);
  ASSERT_TRUE(ends(3));
  EXPECT_EQ(client->results, (std::vector{180, 180, 180}));
  for (const size_t i : {0, 1, 2}) {
    EXPECT_EQ(requests[i].frame.keyType, i == 1 ? 3 : 1);
    EXPECT_EQ(carried(i).extension, i == 1 ? waiver : "");
  }
}

TEST_F(SideChannelTest, AServerThatHangsUpIsAFailureAndAResetIsSilent) {
  script = [](const Request&) { return QByteArray(); };
  closesAfterReply = true;
  phone.run([&] {
    channel->sendToAuthexTran(0, 95, "given up");
    channel->resetTranProcess();
    channel->sendToAuthexTran(0, 95, "data");
  });
  EXPECT_FALSE(ends(2));
  EXPECT_EQ(client->results, std::vector{1});
}

TEST_F(SideChannelTest, HalfATicketFromAQrCodeLeavesTheStoredLogin) {
  phone.run([] {
    AuthexPlatformInfo& platform = *AuthexPlatformInfo::shared();
    const auto stored = [&] {
      return platform.decodeUserPwdSigData(platform.config.pwdSigUser(12345), 12345).value().sig;
    };
    const auto confirmWith = [](const QRLoginTicket& brought) {
      QRQueryCmd server;
      server.ddwUin = 12345;
      server.ticket = brought;
      return QRCodeCmd_0x12().decode(server.encodeResponse());
    };
    platform.savePwdSig(12345, ticket("TGTGT", "good"), "no picture");
    EXPECT_EQ(confirmWith({"no key", {}, {}}), 0);
    EXPECT_EQ(confirmWith({{}, kChannelKey, {}}), 0);
    EXPECT_EQ(stored(), "good");
    EXPECT_EQ(confirmWith({"new", kChannelKey, {}}), 0);
    EXPECT_EQ(stored(), "new");

    QRCodeCmd_0x14 confirm;
    confirm.ddwUin = 12345;
    QMap<int, QByteArray> items = {{24, "newer"}, {30, kChannelKey}};
    confirm.sealedTicket =
        AuthexUlvoEncrypt(Fields::write(field::items<uint16_t>(items)), kChannelKey);
    for (const QByteArray& key : {QByteArray(16, 'x'), kChannelKey}) {
      platform.pending.scan_A1Key = key;
      EXPECT_EQ(confirm.decode(confirm.encodeResponse()), 0);
      EXPECT_EQ(stored(), key == kChannelKey ? "newer" : "new");
    }
  });
}

TEST_F(SideChannelTest, DeviceLockRequestsBuildOnTheLastQueryButNotOnItsResult) {
  phone.run([] {
    DevLockCmd lock(7, 1, 9);
    const auto receive = [&](const TlvList& records) {
      const QByteArray packet = lock.head.packet(records);
      base::ByteReader reader(viewOf(packet));
      AuthexErrInfo tips;
      EXPECT_TRUE(lock.decodeDevLockHead(reader) == 0 && lock.decodeDevLockTlvList(reader));
      return lock.getServerResult(tips);
    };
    QByteArray query, sms;
    EXPECT_EQ(lock.encodeQueryDevLockStatus("12345", query), DevLockCmd::ok);
    TlvList status;
    status.add<Tlv_0x1_CommRsp>();
    status.addBytes(kDevLockQuerySigTag, "Q");
    EXPECT_EQ(receive(status), 0u);
    EXPECT_EQ(lock.encodeAskDevLockSms(sms), DevLockCmd::ok);
    EXPECT_EQ(query.mid(27, 4).toHex() + sms.mid(27, 4).toHex(), "0000000100000003");
    EXPECT_EQ(sms.mid(111).toHex(), "00020008000151000500040000000903");

    EXPECT_EQ(receive(TlvList()), std::nullopt);
    lock.resetProtocol();
    EXPECT_EQ(lock.encodeAskDevLockSms(sms), DevLockCmd::missingTlv);
  });
}

}  // namespace
