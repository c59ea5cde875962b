#include <gtest/gtest.h>

#include "sdk/login/wire/DevLockPacket.h"
#include "sdk/login/wire/LoginFrame.h"
#include "sdk/login/wire/PasswordBlock.h"
#include "sdk/login/wire/QRCodeCommands.h"
#include "sdk/login/wire/RegisterCommands.h"
#include "sdk/login/wire/TransportBody.h"
#include "sdk/login/wire/tests/Hex.h"

namespace {

const QByteArray kShareKey = "shared key 16 by";
const QByteArray kRandomKey = "random key 16 by";
const QByteArray kBody = hex("0009 0001 0104 0001 41");

// Made by a separate program with a cipher of its own. All other bytes here are written by hand.
const QByteArray kShared =
    hex("02004e1f4108100000000aaec4030700000000010403020100000000010172616e646f6d206b65792031362062"
        "7901020003505542093ec81d7c6fee0b1545a6652f3d1f7ff48e5a93b38403dd03");
const QByteArray kFallback =
    hex("02004b1f4108100000000aaec4030700000000010403020100000000010272616e646f6d206b65792031362062"
        "7901020000591bf7fbecbd33dcf72eb87d88885c26b90048c67ca2bf1603");
const QByteArray kNoKeyBlock =
    hex("0200451f4108120000000aaec403000000000001040302010000000072616e646f6d206b657920313620627959"
        "1bf7fbecbd33dcf72eb87d88885c26b90048c67ca2bf1603");
const QByteArray kReply =
    hex("0200291f4108100000000aaec4000000bb7f964709ac6971be6331e3ce56ac3eabbf5050e1216b9803");
const QByteArray kBlockKey = hex("31ad274ce89a753c8e0228e36e3e2128");
const QByteArray kBlockPlain =
    hex("00030000000100000002000000030000000400000000000aaec40000000500000006015ebe2294ecd0e0f08eab"
        "7690d2a6ee6972616e646f6d206b6579203136206279000000000167756964206f662031362062797465730000"
        "000700000001");
const QByteArray kSealedRegistration =
    hex("02002100020005040000000002544b10f08227fd82dc937d62eae4457222278e03");
const QByteArray kAccountResponse =
    hex("02003800020006000028ec4dec520a0155077263a811478700a20c0c7bc6d26a61b2df5522ee8e4c19f160287b"
        "5c0487ebbb025433000003");
const QByteArray kStructured =
    hex("00000001000000570000004e000000000000000a37303031303000000002000000030000000000000000000000"
        "000000000641320000000800000004000000100000000000000000000000000100000000000000054700000005"
        "44");

template <class Command>
QByteArray requestOf(Command& command) {
  QByteArray bytes;
  EXPECT_EQ(command.encode(bytes), 0);
  return bytes;
}

TEST(LoginFrames, RequestsOfEachKeyTypeInBothDirections) {
  const struct {
    uint16_t command;
    uint8_t version;
    uint8_t keyType;
    QByteArray golden;
  } cases[] = {{kLoginCommand, 7, 1, kShared},
               {kLoginCommand, 7, 2, kFallback},
               {kTransportCommand, 0, 1, kNoKeyBlock}};
  const auto agree = [](const QByteArray& key) { return key == "PUB" ? kShareKey : QByteArray(); };
  constexpr qsizetype kCipherAndEnd = 25;
  for (const auto& [command, version, keyType, golden] : cases) {
    const AuthexPkgHead head{.wCommand = command,
                             .dwUin = 700'100,
                             .cCmdVer = version,
                             .dwClientType = 1,
                             .dwPubNo = 0x04030201};
    const QByteArray made = RequestFrame{head, keyType, kRandomKey, "PUB", kBody}.seal(kShareKey);
    EXPECT_EQ(made.chopped(kCipherAndEnd), golden.chopped(kCipherAndEnd));
    for (const QByteArray& frame : {golden, made}) {
      const auto opened = RequestFrame::open(frame, agree);
      ASSERT_TRUE(opened);
      EXPECT_EQ(opened->body, kBody);
      EXPECT_EQ(opened->head.dwUin, 700'100u);
    }
  }
}

TEST(LoginFrames, RepliesInBothDirections) {
  const QByteArray body = hex("0009 02 0001 0104 0001 41");
  const QByteArray made =
      ReplyFrame::seal({.wCommand = kLoginCommand, .dwUin = 700'100}, body, kShareKey);
  EXPECT_EQ(made.first(16), kReply.first(16));
  for (const QByteArray& frame : {kReply, made}) {
    EXPECT_EQ(ReplyFrame::restLength(frame.first(16)), frame.size() - 16);
    EXPECT_EQ(ReplyFrame::openRest(frame.mid(16), {kRandomKey, kShareKey}, 10), body);
    EXPECT_FALSE(ReplyFrame::openRest(frame.mid(16), {kShareKey}, 9));
  }
  EXPECT_FALSE(ReplyFrame::restLength(hex("02 0010") + kReply.mid(3, 13)));
}

TEST(LoginFrames, ThePasswordBlockIsTheOneThatServersKnow) {
  PasswordBlock block{1,
                      2,
                      3,
                      4,
                      700'100,
                      5,
                      6,
                      1,
                      AuthexMd5HashBuffer("secret"),
                      kRandomKey,
                      1,
                      "guid of 16 bytes",
                      7,
                      PasswordBlock::typed,
                      {}};
  EXPECT_EQ(PasswordBlock::keyFor(block.passwordMd5, 700'100), kBlockKey);
  EXPECT_EQ(AuthexUlvoDecrypt(block.seal(kBlockKey), kBlockKey), kBlockPlain);
  block.name = "ada";
  EXPECT_EQ(AuthexUlvoDecrypt(block.seal(kBlockKey), kBlockKey),
            hex("0004") + kBlockPlain.mid(2) + hex("0003 616461"));
  EXPECT_EQ(PasswordBlock::open(block.seal(kBlockKey), kBlockKey)->name, "ada");
}

TEST(LoginFrames, TheBodiesOfTheSideChannel) {
  EXPECT_EQ(Fields::write(TransportRequest{1, 2, 505, "ST", "E", "inner"}),
            hex("01 0005 00000002 000001f9 00025354 0145") + "inner");
  EXPECT_EQ((StructuredBlock{1, 700'100, 2, 3, "A2", 4, "G", "D"}.bytes()), kStructured);
  TransportReply reply;
  ASSERT_TRUE(Fields::read(hex("b4 01 ffff 02 aaaa 50"), reply));
  EXPECT_EQ(reply.payload, "P");
  EXPECT_FALSE(reply.isUnderTicket());
}

TEST(DevLockPackets, TheHeadInBothDirections) {
  const QByteArray golden =
      hex("02 0072 00000001 0002 0005 00000003 000000000000000000000000 00000004"
          "0000000000000000 0804 0000 0001 00 00") +
      QByteArray(64, '\0') + hex("0000 03");
  EXPECT_EQ((DevLockHead{1, 2, 5, 3, 4, 0x804}.packet(TlvList())), golden);
  const auto decode = [](const QByteArray& packet) {
    base::ByteReader reader(viewOf(packet));
    DevLockHead head;
    const int result = head.decode(reader);
    return result == 0 ? static_cast<int>(head.dwPkgSeq + reader.left()) : result;
  };
  EXPECT_EQ(decode(golden), 4 + 3);
  EXPECT_EQ(decode(hex("02 0004 00")), -1);
  EXPECT_EQ(decode(hex("01") + golden.mid(1)), -2);
  EXPECT_EQ(decode(golden + 'x'), -3);
  EXPECT_EQ(decode(hex("02 0032") + golden.mid(3, 47)), -3);
}

TEST(RegisterPackets, RequestsAreTheOnesThatServersKnow) {
  RegisterCmd_0xa phone;
  phone.wVer = 2;
  phone.phoneNo = "1";
  phone.appName = "n";
  phone.cLang = 5;
  phone.dwAppid = 6;
  phone.setTlv(4, "G");
  EXPECT_EQ(requestOf(phone), hex("02 0025 0002 000a 04 00000000 0131 04 00 016e 00 00 05 00"
                                  "00000006 00000000 00 00 01 040147 03"));
  RegisterCmd_0x7 name;
  name.cQueryType = 3;
  name.queryStr = "a";
  EXPECT_EQ(requestOf(name), hex("02 0014 0000 0007 04 00000000 03 0161 00000000 03"));
  RegisterCmd_0x2 picture;
  picture.cType = 1;
  picture.tokenData = "T";
  picture.verifyCode = "v";
  picture.picSigData = "s";
  EXPECT_EQ(requestOf(picture), hex("02 0015 0000 0002 04 00000000 01 0154 0176 000173 03"));

  QByteArray untouched = "before";
  name.queryStr = QString(256, 'a');
  EXPECT_EQ(name.encode(untouched), -1);
  EXPECT_EQ(untouched, "before");
}

TEST(RegisterPackets, OnlyTheSmsCodeOpensASealedRequest) {
  RegisterCmd_0x5 command;
  command.msgCode = "123457";
  EXPECT_FALSE(command.decodeRequest(kSealedRegistration));
  command.msgCode = "123456";
  EXPECT_TRUE(command.decodeRequest(kSealedRegistration));
  EXPECT_EQ(requestOf(command).first(16), kSealedRegistration.first(16));
}

TEST(RegisterPackets, ANewAccountIsSealedUnderTheSmsCode) {
  RegisterAccountCmd command;
  command.tokenData = "TK";
  command.msgCode = "123456";
  command.userPwd = "p";
  command.regAccount = "a";
  command.userNick = "n";
  const QByteArray request = requestOf(command);
  EXPECT_EQ(AuthexUlvoDecrypt(request.mid(16).chopped(1), AuthexMd5HashBuffer("123456")),
            hex("02544b 0170 00 07 010161 030100 0500 0a00 0e00 0f0400000000 06016e 080101"));

  ASSERT_EQ(command.decode(kAccountResponse), 0);
  EXPECT_EQ(command.llUin, 800'000u);
  EXPECT_EQ(command.freeSigData, "KS");
  EXPECT_EQ(command.ddwMUin, 9u);
  EXPECT_EQ(command.jumpEmailUrl, "hi");
  EXPECT_EQ(command.tokenData, "T3");
}

TEST(RegisterPackets, TheReplyCodeChoosesTheExtraPart) {
  const auto answer = [](const char* rest) { return framed(hex("0002 000a 01ff") + hex(rest)); };
  RegisterCmd_0xa phone;
  ASSERT_EQ(phone.decode(answer("02 0001 0131 016d 000131 0154 00016e")), 0);
  EXPECT_EQ(phone.upSmsNo + phone.upSmsMsg + phone.jsonData + phone.tokenData + phone.noticeInfo,
            "1m1Tn");
  EXPECT_EQ(phone.decode(answer("02 0001 0131 016d 00017b 0154 0000")), -2);
  EXPECT_EQ(phone.decode(answer("01 0000 0154 0000")), 0);
  EXPECT_EQ(phone.decode(answer("63 0001 00 0154 0000")), -1);
  EXPECT_EQ(phone.decode(answer("00 0000 0154 0000") + 'x'), -1);
  RegisterCmd_0x4 again;
  ASSERT_EQ(again.decode(answer("05 0004 003c 0078 0154 0000")), 0);
  EXPECT_EQ(again.wNextResendTime, 60);
  RegisterCmd_0x7 name;
  ASSERT_EQ(name.decode(answer("01 0000 0002 3737")), 0);
  EXPECT_EQ(name.bindingUin, "77");
}

QByteArray qrPacket(const char* command, const char* body) {
  return framed(hex(command) + QByteArray(24, '\0') + hex("0032") + QByteArray(12, '\0') +
                hex("0000") + hex(body));
}

TEST(QRCodePackets, RequestsAreTheOnesThatServersKnow) {
  QRCodeCmd_0x31 show;
  show.dwAppid = 1;
  const auto signature = std::make_shared<QRCodeTlv_Sig>(17);
  signature->addSigData(QByteArray::fromHex("ff0080"));
  show.addReqTlv(signature);
  EXPECT_EQ(requestOf(show),
            qrPacket("0031", "00000001 0000000000000000 08 0000 0001 00110003ff0080"));
  QRQueryCmd query;
  query.qrSig = "S";
  query.addReqTlv(7);
  EXPECT_EQ(requestOf(query),
            qrPacket("0012", "00000000 000153 0000000000000000 08 0000 0001 0007"));
  QRVerifyCmd verify;
  verify.ddwUin = 5;
  verify.qrCodeSig = "S";
  verify.clientSt = "T";
  verify.guid = "G";
  verify.setTlv(9, "b");
  EXPECT_EQ(requestOf(verify), qrPacket("0013",
                                        "00000000 0000000000000005 000153 000154 47 02 0000"
                                        "08 0000 0001 0009000162"));
  for (int i = 0; i < 64; ++i) EXPECT_TRUE(verify.addReqTlv(1));
  EXPECT_FALSE(verify.addReqTlv(1));
}

TEST(QRCodePackets, AnAnswerToAnotherRequestOrUserIsRefused) {
  QRCodeCmd_0x31 show;
  ASSERT_EQ(show.decode(qrPacket("0031",
                                 "00000001 02 000153 0003 001c0006000000780002 00630000"
                                 "0017000150")),
            0);
  EXPECT_EQ(show.qrSig + show.qrPicData, "SP");
  EXPECT_EQ(show.dwExpireTime + show.wQueryTime, 122u);

  const char* const confirmed =
      "00000001 00 0000000000000005 00000009 0003 0018000141 001e00014b 0065000151";
  QRQueryCmd query;
  EXPECT_EQ(query.decode(qrPacket("0013", confirmed)), -1);
  ASSERT_EQ(query.decode(qrPacket("0012", confirmed)), 0);
  EXPECT_EQ(query.ticket.sig + query.ticket.sigKey + query.rspTlvList[101], "AKQ");

  QRVerifyCmd verify;
  verify.ddwUin = 5;
  EXPECT_EQ(verify.decode(qrPacket("0013", "0000000000000006 11 0000")), -1);
  EXPECT_EQ(verify.decode(qrPacket("0013", "0000000000000005 00 00000009 000161 0001 001a0000")),
            -1);
  ASSERT_EQ(verify.decode(qrPacket("0013", "0000000000000005 00 00000009 000161 0001 001a000101")),
            0);
  EXPECT_EQ(verify.needAha1, 1);
}

}  // namespace
