#include <gtest/gtest.h>

#include "base/Inflate.h"
#include "base/Log.h"
#include "base/Simulation.h"
#include "sdk/link/wire/Commands.h"
#include "sdk/link/wire/Gask.h"
#include "sdk/link/wire/QelPacketUtil.h"
#include "sdk/link/wire/ServerPackets.h"
#include "sdk/link/wire/ZmfCompress.h"
#include "sdk/link/wire/tests/GoldenPackets.h"
#include "sdk/link/wire/tests/LargestAllocation.h"
#include "sdk/tagged/UniAttribute.h"

namespace {

/// Changes some bytes, cuts, doubles or inserts: what lines, proxies and attackers do.
std::string damage(std::string bytes, base::RandomSource& random) {
  for (uint64_t changes = 1 + random.below(4); changes > 0 && !bytes.empty(); --changes) {
    const size_t place = random.below(bytes.size());
    switch (random.below(5)) {
      case 0:
        bytes[place] = static_cast<char>(random.next());
        break;
      case 1:
        bytes[place] = "\x00\x0a\x0b\x7f\xff\x80"[random.below(6)];
        break;
      case 2:
        bytes.resize(place);
        break;
      case 3:
        bytes.insert(place, bytes.substr(place, random.below(20)));
        break;
      case 4:
        bytes.erase(place, random.below(8));
        break;
    }
  }
  return bytes;
}

std::string structOfEverything() {
  NEWZMF_SERVICE::QelCmdHandShakeRsp handshake;
  handshake.redirectIps = {{1, 2, 3, "a"}, {4, 5, 6, "b"}};
  handshake.clientInfo = "1.2.3.4/a/b/c/cmcc";
  std::string bytes;
  PackGask(handshake, bytes);
  return bytes;
}

std::string attributesOfEverything() {
  qelgask::UniAttribute attributes;
  attributes.put("text", std::string("value"));
  attributes.put("number", 70'000);
  attributes.put("config", NEWZMF_PROTOCAL::mobile_get_config_rsp{{{"a", "b"}}, "cookie", 1});
  return attributes.encode();
}

}  // namespace

TEST(DamagedPackets, NeitherCrashNorTakeMemoryThatTheirBytesCannotFill) {
  base::setLogHook([](const base::LogLine&) {});
  base::Simulation machine(20261226);
  const QelPacketKeys keys{golden::key, golden::key, golden::key};
  const std::string packets[] = {
      golden::request, golden::compressedRequest, golden::responseV1, golden::responseV2,
      golden::piece,   golden::encryptedResponse, golden::lastPiece};
  const std::string handshake = structOfEverything();
  const std::string attributes = attributesOfEverything();

  largestAllocation = 0;
  for (int i = 0; i < 100'000; ++i) {
    const std::string bytes = damage(packets[i % std::size(packets)], machine.random());
    QelPacketWrapper wrapper{3, QelEncryptTypeNone, 0};
    int error = 0;
    QelPacketUtil::qel_unpack_tlv(bytes, wrapper, keys, error);
    QelPacketUtil::qel_unpack(bytes, keys, wrapper);
    QelPacketUtil::getSeqNo(bytes);
    if (const auto decoded = QelPacketHead::decode(bytes)) {
      qel::ServerPackets::openRequest(*decoded, golden::key);
    }

    NEWZMF_SERVICE::QelCmdHandShakeRsp response;
    UnpackGask(damage(handshake, machine.random()), response);
    try {
      qelgask::UniAttribute received;
      received.decode(damage(attributes, machine.random()));
      NEWZMF_PROTOCAL::mobile_get_config_rsp config;
      received.get("config", config);
    } catch (const std::runtime_error&) {
    }
  }
  // zlib unfolds at most 1,032 times what it got.
  EXPECT_LT(largestAllocation, 1'032u * 400);
  base::setLogHook(nullptr);
}

TEST(DamagedPackets, AFewBytesDoNotUnfoldUntilTheMemoryIsFull) {
  constexpr size_t kSize = 100 << 20;
  std::string bytes = base::deflate(std::string(kSize, '\0'), base::Packing::zlib, 1);
  ASSERT_LT(bytes.size(), 1u << 20);
  largestAllocation = 0;
  EXPECT_NE(QELXP::CZmfCompress::UnZip(bytes, bytes, kSize), 0);
  EXPECT_LT(largestAllocation, kSize);
}

TEST(DamagedPackets, ManySmallElementsDoNotFillTheMemory) {
  // An empty message has six bytes, and ten times as many once it is read.
  const NEWPUSHAPI::Push batch{0, std::vector<NEWPUSHAPI::STMsg>(1'000'000), "", ""};
  std::string bytes;
  ASSERT_EQ(PackGask(batch, bytes, 16 << 20), Gask::Ok);
  NEWPUSHAPI::Push received;
  largestAllocation = 0;
  EXPECT_NE(UnpackGask(bytes, received), Gask::Ok);
  EXPECT_LT(largestAllocation, 40u << 20);
}
