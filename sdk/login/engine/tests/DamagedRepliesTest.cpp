#include <random>

#include "sdk/login/engine/tests/ScriptedServer.h"
#include "sdk/login/store/log/ErrorLogReport.h"
#include "sdk/login/wire/QRCodeCommands.h"
#include "sdk/login/wire/RegisterCommands.h"

namespace {

using Damage = std::function<QByteArray(QByteArray)>;

class DamagedRepliesTest : public ScriptedServerTest {
 protected:
  qsizetype below(qsizetype limit) { return static_cast<qsizetype>(chance() % limit); }

  const Damage none = [](QByteArray bytes) { return bytes; };
  const Damage cut = [this](QByteArray bytes) { return bytes.first(below(bytes.size())); };
  const Damage flip = [this](QByteArray bytes) {
    bytes[below(bytes.size())] ^= static_cast<char>(1 << below(8));
    return bytes;
  };
  /// Counts and lengths at their extremes, too.
  const Damage scramble = [this](QByteArray bytes) {
    for (qsizetype n = below(4); n >= 0; --n) {
      bytes[below(bytes.size())] = below(2) ? static_cast<char>(below(256)) : "\x00\xff"[below(2)];
    }
    return bytes;
  };

  enum Layer { ticketBlock, container, body, cipher };

  /// Hands the engine replies that have every kind of record, each with one layer damaged.
  std::map<std::string, int> feed(int count, const std::function<Damage(Layer)>& damageOf) {
    std::map<std::string, int> ends;
    phone.run([&] {
      ErrorLogReport::singleton()->setLogLevel(0);
      const QByteArray key = AuthexPlatformInfo::shared()->ecdhKeys()->ecdhShareKey;
      const QByteArray records = allRecords();
      ASSERT_EQ(phone.engine->connectToRemortServer(), 0);
      for (int i = 0; i < count; ++i) {
        const auto damaged = static_cast<Layer>(i % 4);
        const auto at = [&](Layer layer) { return layer == damaged ? damageOf(layer) : none; };
        LoginReplyBody reply;
        // No step has set the key of the ticket block yet.
        reply.tlvs.addBytes(
            0x119, AuthexUlvoEncrypt(at(ticketBlock)(damaged == ticketBlock ? records : kEmptyList),
                                     QByteArray(16, '\0')));
        reply.tlvs.addBytes(0x161, at(container)(damaged == container ? records : kEmptyList));
        const QByteArray rest =
            at(cipher)(AuthexUlvoEncrypt(at(body)(Fields::write(reply)), key) + '\x03');
        phone.engine->haveGetNoticeInfo = true;
        static_cast<FrameConnection::Owner&>(*phone.engine).didReceiveFrame(rest, rest.size());
        for (const std::string& end : std::exchange(phone.session->ends, {})) ++ends[end];
        phone.session->exchanges.clear();
      }
      phone.engine->resetProtocol();
    });
    return ends;
  }

 private:
  static QByteArray allRecords() {
    TlvList records;
    for (uint16_t tag = 0; tag <= 0x512; ++tag) {
      const AuthexTlvPtr record = AuthexTlvFactory::initTlvWithTag(tag);
      // Every field at zero reads as a sound record. Those that write files or show alerts stay
      // out.
      const bool isTyped =
          dynamic_cast<AuthexTlv_Value*>(record.get()) && typeid(*record) != typeid(AuthexTlv_Buff);
      if (isTyped && tag != 0x138 && tag != 0x149 && tag != 0x150 && tag != 0x11D)
        records.add(record);
    }
    records.find<AuthexTlv_0x165>()->picWordings["pic_reason"] = "why";
    records.find<AuthexTlv_0x173>()->sBinHost = "host";
    records.find<AuthexTlv_0x512>()->pskeyDict["domain"] = "key";
    records.add<AuthexTlv_0x11d>().acSigKey = QByteArray(16, 'k');
    return Fields::write(records);
  }

  const QByteArray kEmptyList = QByteArray(2, '\0');
  std::mt19937_64 chance{1};
};

TEST_F(DamagedRepliesTest, AHundredThousandEndInAnError) {
  using Ends = std::map<std::string, int>;
  ASSERT_EQ(feed(4, [&](Layer) { return none; }), (Ends{{"success", 4}}));
  EXPECT_EQ(feed(100'000, [&](Layer layer) { return layer == cipher ? flip : cut; }),
            (Ends{{"failed 6", 100'000}}));
}

TEST_F(DamagedRepliesTest, ScrambledOnesMayStillReadButEachEndsOnce) {
  int total = 0;
  for (const auto& [end, count] : feed(20'000, [&](Layer) { return scramble; })) total += count;
  EXPECT_EQ(total, 20'000);
}

TEST_F(DamagedRepliesTest, NoAnswerOfTheSideChannelIsReadPastItsEnd) {
  const auto check = [&](auto command) {
    const QByteArray content = unframed(command.encodeResponse()).value();
    ASSERT_EQ(decltype(command)(command).decode(framed(content)), 0);
    for (int i = 0; i < 3000; ++i) {
      // The end byte is not looked at, so it can stand in for one that is missing.
      EXPECT_NE(decltype(command)(command).decode(framed(cut(content.chopped(1)) + "")), 0);
      decltype(command)(command).decode(framed(scramble(content)));
    }
  };
  RegisterCmd_0xa phoneStep;
  phoneStep.cReplayCode = RegisterCmd::needUpSms;
  phoneStep.jsonData = "{}";
  check(phoneStep);
  RegisterAccountCmd account;
  QByteArray request;
  account.encode(request);
  account.ddwMUin = account.llUin = 1;
  check(account);
  check(QRCodeCmd_0x31());
  QRQueryCmd query;
  query.ticket = {"ticket", "key", "no picture"};
  check(query);
  QRVerifyCmd verify;
  verify.needAha1 = 1;
  check(verify);
  check(QRConfirmCmd());
}

}  // namespace
