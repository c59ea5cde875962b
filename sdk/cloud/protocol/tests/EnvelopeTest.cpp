#include "sdk/cloud/protocol/Envelope.h"

#include <gtest/gtest.h>

#include "base/Text.h"
#include "sdk/cloud/protocol/clipboard.pb.h"
#include "sdk/cloud/protocol/directory.pb.h"

namespace zelvar {
namespace {

std::string bytes(const char* hex) {
  return base::fromHex(hex).value();
}

// Worked out by hand: 13002 is the varint ca 65, its tag (13002 << 3 | 2) the varint d2 ac 06.
TEST(Envelope, HoldsTheBodyUnderTheNumberOfItsCommand) {
  ClipBoardDownloadMsgReq request;
  request.set_local_version(7);
  request.set_device_id("a");
  EXPECT_EQ(packRequest(nullptr, 13002, request), bytes("0a09d2ac06050807120161"));

  ExtReqHead head;
  head.mutable_group_info()->set_group_id(5);
  EXPECT_EQ(packRequest(&head, 13002, request), bytes("0a100a05f201020805d2ac06050807120161"));

  ExtReqHead readHead;
  ClipBoardDownloadMsgReq read;
  ASSERT_TRUE(unpackRequest(*packRequest(&head, 13002, request), 13002, &readHead, read));
  EXPECT_EQ(readHead.group_info().group_id(), 5u);
  EXPECT_EQ(read.SerializeAsString(), request.SerializeAsString());
}

TEST(Envelope, ReadsResponsesAndRefusesDamage) {
  struct Case {
    const char* name;
    const char* hex;
    bool readable;
    int64_t version;
  };
  const Case cases[] = {
      {"a response", "1206d2ac06020809", true, 9},
      {"unknown fields beside it", "08011208 0801 d2ac06020809", true, 9},
      {"the body in two pieces", "120cd2ac06020809d2ac0602080a", true, 10},
      {"nothing at all", "", true, 0},
      {"the body of another command", "1206caac06020809", true, 0},
      {"cut off", "1206d2ac060208", false, 0},
      {"a length beyond the end", "1206d2ac067f0809", false, 0},
      {"a damaged body", "1206d2ac06020fff", false, 0},
      {"no envelope", "ffffffff", false, 0},
  };
  for (const Case& c : cases) {
    std::string hex;
    for (const char digit : std::string(c.hex)) {
      if (digit != ' ') hex += digit;
    }
    ClipBoardUploadMsgRsp response;
    EXPECT_EQ(unpackResponse(bytes(hex.c_str()), 13002, response), c.readable) << c.name;
    if (!c.readable) continue;
    EXPECT_EQ(response.server_version(), c.version) << c.name;
  }
}

TEST(Envelope, RefusesARequestOfCountlessElements) {
  DiskDirFileBatchDeleteExMsgReq request;
  const auto isRead = [&] {
    DiskDirFileBatchDeleteExMsgReq read;
    return unpackRequest(*packRequest(nullptr, 2509, request), 2509, nullptr, read);
  };
  while (request.dirs_size() < 200'000) request.add_dirs();
  EXPECT_TRUE(isRead());
  while (request.dirs_size() < 1'000'000) request.add_dirs();
  EXPECT_FALSE(isRead());
}

}  // namespace
}  // namespace zelvar
