#include "sdk/link/wire/QelPacketUtil.h"

#include <gtest/gtest.h>

#include "sdk/link/wire/ServerPackets.h"
#include "sdk/link/wire/ZmfCompress.h"
#include "sdk/link/wire/tests/GoldenPackets.h"
#include "sdk/runtime/Tea.h"

using NEWZMF_PROTOCAL::ZmfDownstream;
using NEWZMF_PROTOCAL::ZmfUpstream;
using qelkel::Bytes;

namespace {

const QelPacketKeys kKeys{golden::key, "fedcba9876543210 and more", "its fixed 16 key"};
const std::string kCommand = "zelvar.clip_board.13001";

ZmfUpstream request() {
  ZmfUpstream body;
  body.Seq = 7;
  body.Appid = 1000;
  body.Wid = 10'000'000'000;
  body.Puv = "V1";
  body.ServiceCmd = kCommand;
  body.DeviceInfo = "dev&network=wifi";
  body.Token = {193, "tok", {{1, "openid"}}};
  body.BusiBuff = Bytes("\0\1hello", 7);
  body.SessionHash = 0x90000000;
  body.Retry = {1, 40'000, 5};
  body.BusiControl = {0, 7, 1, false};
  body.Uid = "u1";
  body.Ua = {1, "3.1", "appstore"};
  return body;
}

QelPacketHead head(uint32_t flags, uint8_t encryptType = QelEncryptTypeNone) {
  return {3, encryptType, flags, 1000, 10'000'000'000, "ticket", 0, 7};
}

}  // namespace

TEST(QelPacketUtil, BuildsTheBytesThatServersKnow) {
  EXPECT_EQ(QelPacketUtil::qel_pack(head(0), "", request()), golden::request);
  EXPECT_EQ(QelPacketUtil::qel_pack(head(0x9), "", request()), golden::compressedRequest);
}

TEST(QelPacketUtil, ReadsTheAnswersThatServersSend) {
  QelPacketWrapper wrapper;
  auto response = QelPacketUtil::qel_unpack(golden::encryptedResponse, kKeys, wrapper);
  ASSERT_TRUE(response);
  EXPECT_EQ(response->Seq, 7);
  EXPECT_EQ(response->BizCode, -5);
  EXPECT_EQ(response->ServiceCmd, kCommand);
  EXPECT_EQ(response->BusiBuff.size(), 140u);
  EXPECT_EQ(response->QelMsg, "ok");
  EXPECT_EQ(wrapper.flags, 0xAu);

  for (const std::string& packet : {golden::responseV1, golden::responseV2}) {
    response = QelPacketUtil::qel_unpack(packet, kKeys, wrapper);
    ASSERT_TRUE(response);
    EXPECT_EQ(response->BusiBuff, "x");
    EXPECT_EQ(QelPacketUtil::getSeqNo(packet), 0u);
  }
}

TEST(QelPacketUtil, ServerReadsWhatTheClientSendsUnderEveryKey) {
  const struct {
    uint8_t type;
    std::string key;
  } cases[] = {{QelEncryptTypeNone, ""},
               {QelEncryptTypeB2, kKeys.b2Key},
               {QelEncryptTypeFixedKey, kKeys.fixedKey},
               {QelEncryptTypeST, kKeys.stKey.substr(0, 16)}};
  for (const auto& [type, key] : cases) {
    for (const uint32_t flags : {0x0, 0x9}) {
      const std::string packet = QelPacketUtil::qel_pack(head(flags, type), key, request());
      const auto decoded = QelPacketHead::decode(packet);
      ASSERT_TRUE(decoded);
      EXPECT_EQ(decoded->head.ticket, type == QelEncryptTypeNone ? "" : "ticket");
      EXPECT_EQ(QelPacketUtil::getSeqNo(packet), 7u);
      const auto body = qel::ServerPackets::openRequest(*decoded, key);
      ASSERT_TRUE(body);
      EXPECT_EQ(body->BusiBuff, request().BusiBuff);
      EXPECT_EQ(body->Token.Ext, request().Token.Ext);

      ZmfDownstream response;
      response.ServiceCmd = kCommand;
      response.BusiBuff = Bytes(std::string(5000, 'x'));
      QelPacketHead back = decoded->head;
      back.flags = flags ? QELXP::kIsCompressed | QELXP::kMethodZlib : 0;
      QelPacketWrapper wrapper;
      const auto received = QelPacketUtil::qel_unpack(
          qel::ServerPackets::packResponse(back, key, response), kKeys, wrapper);
      ASSERT_TRUE(received);
      EXPECT_EQ(received->BusiBuff, response.BusiBuff);
    }
  }
}

TEST(QelPacketUtil, ReadsPieces) {
  const QelPacketWrapper wrapper{3, QelEncryptTypeB2, QelPacketFlag::Tlv};
  int error = 0;
  std::string repeated;
  for (int i = 0; i < 8; ++i) repeated += "piece one ";
  EXPECT_EQ(QelPacketUtil::qel_unpack_tlv(golden::lastPiece, wrapper, kKeys, error), repeated);
  EXPECT_EQ(error, 0);
  EXPECT_EQ(QelPacketUtil::qel_unpack_tlv(golden::piece, wrapper, kKeys, error), "plain");
  EXPECT_EQ(QelPacketUtil::qel_unpack_tlv(qel::ServerPackets::packTlvPiece(
                                              "served", true, true, QelEncryptTypeB2, golden::key),
                                          wrapper, kKeys, error),
            "served");

  const struct {
    std::string piece;
    int error;
  } damaged[] = {
      {golden::piece.substr(0, 4), -1},
      {golden::piece.substr(0, 20), -1},
      {golden::bytes("0000000502"), -1},          // compressed, but no room for the length
      {golden::bytes("0000000903000000ff"), -1},  // no data
      {qel::ServerPackets::packTlvPiece("not packed", true, false, QelEncryptTypeB2, golden::key),
       0},
  };
  for (const auto& [piece, expected] : damaged) {
    const std::string data = QelPacketUtil::qel_unpack_tlv(piece, wrapper, kKeys, error);
    EXPECT_EQ(error, expected);
    EXPECT_EQ(data.empty(), expected != 0);
  }
  const std::string encrypted = ulvo_symmetry_encrypt2("no zlib", golden::key);
  const std::string lying = golden::bytes("0000002103") + golden::bytes("00000007") + encrypted;
  EXPECT_EQ(QelPacketUtil::qel_unpack_tlv(lying, wrapper, kKeys, error), "");
  EXPECT_EQ(error, -3);
}

TEST(QelPacketUtil, DropsWhatIsNoAnswer) {
  std::string longer = golden::responseV1;
  longer[7]++;  // names one byte more than came
  std::string negative = golden::responseV2;
  negative[28] = '\x80';  // plain length over 2^31
  std::string greedy = golden::encryptedResponse;
  greedy[28] = '\x7f';  // would unfold to two gigabytes
  QelPacketHead ping = head(QelPacketFlag::Ping);

  QelPacketWrapper wrapper;
  for (const std::string& packet :
       {std::string("qel"), std::string("GET / HTTP/1.1"), golden::responseV1.substr(0, 20), longer,
        negative, greedy, qel::ServerPackets::packResponse(ping, "", {})}) {
    EXPECT_FALSE(QelPacketUtil::qel_unpack(packet, kKeys, wrapper));
  }
  EXPECT_EQ(wrapper.flags, QelPacketFlag::Ping);
  EXPECT_FALSE(QelPacketUtil::qel_unpack(golden::encryptedResponse, {"short", "", ""}, wrapper));
}

TEST(QelPacketUtil, FindsTheNumberOnlyInACompleteHead) {
  QelPacketHead withTicket = head(QelPacketFlag::Tlv, QelEncryptTypeB2);
  withTicket.ticket = std::string(120, 't');
  const std::string bytes = withTicket.encode(0);
  EXPECT_EQ(bytes.size(), 156u);
  EXPECT_EQ(QelPacketUtil::getSeqNo(bytes), 7u);
  EXPECT_EQ(QelPacketUtil::getSeqNo(std::string_view(bytes).substr(0, 155)), 0u);
  EXPECT_EQ(QelPacketUtil::getSeqNo(std::string_view(bytes).substr(0, 27)), 0u);
  EXPECT_TRUE(QelPacketUtil::isTlvMode(bytes));
  EXPECT_FALSE(QelPacketUtil::isTlvMode(golden::request));
  EXPECT_FALSE(QelPacketUtil::isTlvMode(std::string_view(bytes).substr(0, 13)));
}

TEST(ZmfCompress, ObeysTheFlags) {
  std::string out = "as before";
  const std::string text(100, 'a');
  EXPECT_EQ(QELXP::CZmfCompressCli::Compress(0x8, text, out), QELXP::kNotAsked);
  EXPECT_EQ(QELXP::CZmfCompressCli::Compress(0x5, text, out), QELXP::kUnknownMethod);
  EXPECT_EQ(QELXP::CZmfCompressCli::Compress(0x9, "abc", out, 6), QELXP::kCompressFailed);
  EXPECT_EQ(out, "as before");
  ASSERT_EQ(QELXP::CZmfCompressCli::Compress(0x9, text, out), 0);
  std::string plain;
  EXPECT_EQ(QELXP::CZmfCompressCli::UnCompress(0x8, out, plain, 100), QELXP::kNotAsked);
  EXPECT_EQ(QELXP::CZmfCompressCli::UnCompress(0xA, out, plain, 99), QELXP::kUnCompressFailed);
  EXPECT_EQ(QELXP::CZmfCompressCli::UnCompress(0xA, out, plain, 100), 0);
  EXPECT_EQ(plain, text);
}
