#include <gtest/gtest.h>

#include "base/Bytes.h"
#include "sdk/webnet/wire/Http2Connection.h"
#include "sdk/webnet/wire/RXUtils.h"
#include "sdk/webnet/wire/Structures.h"
#include "sdk/webnet/wire/UniPacket.h"

namespace webnet {
namespace {

std::string hex(const char* digits) {
  return QByteArray::fromHex(digits).toStdString();
}

UniPacket guidResponse(int id) {
  UniPacket packet;
  packet.head.iRequestId = id;
  packet.putObjectAttr("rsp", NrvGuidRsp{Bytes("0123456789abcdef")});
  return packet;
}

TEST(WebNetWire, WritesTheBytesThatTheServerReads) {
  EXPECT_EQ(toData(NrvUserBase()),
            hex("0600 1D000C 2600 3600 4600 5600 6600 7001 8001 9600 A600 B600 C100C8 DC EC "
                "F60F00 F61000 F61500 F61600"));
  EXPECT_EQ(UniPacket().toData(),
            hex("00000018 1002 2C 3C 4C 5600 6600 7D000002080C 8C 980C A80C"));
  EXPECT_EQ(description(NrvRouteIPListReq()).find("\r    {\r        drom_sIMEI: \r"), 18u);
}

TEST(WebNetWire, AFieldCountsOnlyWhenItComesNext) {
  // One list entry with the tags 0, 2, 1 and an unknown structure; then bProxy in 32 bits.
  const auto routes =
      fromData<NrvRouteIPListRsp>(hex("09 0001 0A 0009 2005 190001060161 7A0A0B0B 0B  2200000003"));
  ASSERT_TRUE(routes);
  const NrvJoinIPInfo& list = routes->vIPInfos.at(0);
  EXPECT_EQ(std::tuple(list.eIPType, list.iTotalPollNum, list.iLifePeriod), std::tuple(9, 5, 8));
  EXPECT_FALSE(list.vIPList);
  EXPECT_EQ(routes->bProxy, 3);
  EXPECT_FALSE(fromData<NrvRouteIPListRsp>(hex("1600"))) << "a required field is missing";

  // The key 21 twice, and a text that is no UTF-8.
  const auto lists =
      fromData<NrvDomainWhiteListRsp>(hex("0C 180002 0015 190001060161 0015 190001060162 2601FF"));
  ASSERT_TRUE(lists);
  EXPECT_EQ(lists->mTypeDomain->at(21), std::vector<std::string>{"b"});
  EXPECT_EQ(lists->sContentMd5, "");
}

TEST(WebNetWire, AShortBodyCannotFillTheMemory) {
  const auto texts = [](int count) {
    base::ByteWriter bytes;
    bytes.write(hex("0C 180001 0015 19 02")).write<int32_t>(count);
    for (int i = 0; i < count; ++i) bytes.write(hex("0600"));
    return fromData<NrvDomainWhiteListRsp>(bytes.write(hex("2600")).bytes());
  };
  EXPECT_TRUE(texts(1000));
  EXPECT_FALSE(texts(1'000'000));
}

TEST(WebNetWire, ABodyGivesTheEnvelopesBeforeItsDamage) {
  const std::string first = guidResponse(1).toData();
  const std::string second = guidResponse(2).toData();
  const std::pair<std::string, size_t> bodies[] = {
      {first + second + "abc", 2},           {first + second.substr(0, second.size() - 1), 1},
      {first + hex("00000000") + second, 1}, {first + hex("00000006FFFF") + second, 2},
      {hex("FFFFFFFF") + first, 0},
  };
  for (const auto& [body, count] : bodies) EXPECT_EQ(UniPacket::split(body).size(), count);

  for (size_t at = 0; at < first.size(); ++at) {
    for (const char byte : {'\x09', '\x0A', '\x7F', '\xFF'}) {
      std::string damaged = first;
      damaged[at] = byte;
      for (const UniPacket& packet : UniPacket::split(damaged)) {
        const auto response = packet.getObjectAttr<NrvGuidRsp>("rsp").value_or(NrvGuidRsp());
        EXPECT_LT(response.vGuid.value_or(Bytes()).size(), first.size());
      }
    }
  }
}

TEST(WebNetWire, CiphersAgreeWithTheOpensslCommand) {
  EXPECT_EQ(RXUtils::AES128Encrypt("hello", "KEY"), hex("c5eb959229eebb803176353ea99d89dd"));
  EXPECT_EQ(RXUtils::tripleDesEncrypt("hello", "123456781234567912345670"),
            hex("a342663aa32bfb57"));
  EXPECT_FALSE(RXUtils::des("hello", "")) << "without a key the field is left out";
}

TEST(Http2Connection, KeepsNoAnswerToARequestThatWasCancelled) {
  const auto ignore = [](auto&&...) {};
  const Http2Connection::Events events{ignore, ignore, ignore, ignore};
  Http2Connection phone(Http2Connection::Role::client, events);
  Http2Connection proxy(Http2Connection::Role::server, events);
  const int stream = phone.submitRequest(
      {{":method", "GET"}, {":scheme", "http"}, {":authority", "cloud.test"}, {":path", "/"}}, {},
      0);
  ASSERT_TRUE(proxy.receive(phone.takeOutput()));
  phone.reset(stream);
  ASSERT_TRUE(proxy.receive(phone.takeOutput()));

  const QByteArray body(1000, 'x');
  proxy.submitResponse(stream, {{":status", "200"}}, body);
  proxy.takeOutput();
  EXPECT_TRUE(body.isDetached()) << "the connection still holds it";
}

}  // namespace
}  // namespace webnet
