#include "sdk/runtime/Tea.h"

#include <gtest/gtest.h>

#include "base/Text.h"

namespace {

std::string bytes(std::string_view hex) {
  return *base::fromHex(hex);
}
const std::string kKey = bytes("000102030405060708090a0b0c0d0e0f");

TEST(Tea, BlockMatchesTheWireFormat) {
  // Worked out by a separate script from the cipher's definition, as are the texts below.
  const std::string plain = bytes("0123456789abcdef");
  char block[8];
  TeaEncryptECB(plain.data(), kKey.data(), block);
  EXPECT_EQ(base::toHex({block, 8}), "9b38757c61d7741b");
  TeaDecryptECB(block, kKey.data(), block);
  EXPECT_EQ(std::string(block, 8), plain);
}

TEST(Tea, ReadsChainedTextsOfThePeer) {
  const std::pair<const char*, const char*> texts[] = {
      {"", "677f9e9c7c307d6131fd43051b962d2a"},
      {"abcdef", "48d5e75b960c6502f3c9920bce753ade"},
      {"abcdefg", "dfe0e9ec915ee4e217ec4577062375be706cfd749398e48c"},
      {"The quick brown fox", "e9a028164218c9a383eb1454d907ba2932750f85ec04478ddaf77dda4c759932"}};
  for (const auto& [plain, sealed] : texts) {
    EXPECT_EQ(ulvo_symmetry_decrypt2(bytes(sealed), kKey), plain);
  }
}

TEST(Tea, ChainedTextsOfEveryLengthComeBack) {
  for (size_t size = 0; size < 40; ++size) {
    const std::string plain(size, 'x');
    const std::string sealed = ulvo_symmetry_encrypt2(plain, kKey);
    EXPECT_EQ(sealed.size(), (size + 17) / 8 * 8);
    EXPECT_NE(sealed, ulvo_symmetry_encrypt2(plain, kKey)) << "the padding is random";
    EXPECT_EQ(ulvo_symmetry_decrypt2(sealed, kKey), plain);
  }
}

TEST(Tea, RefusesWhatIsDamaged) {
  std::string sealed = ulvo_symmetry_encrypt2("a ticket", kKey);
  EXPECT_FALSE(ulvo_symmetry_decrypt2(sealed, bytes("ff0102030405060708090a0b0c0d0e0f")));
  EXPECT_FALSE(ulvo_symmetry_decrypt2(sealed, "short key"));
  EXPECT_TRUE(ulvo_symmetry_encrypt2("a ticket", "short key").empty());
  EXPECT_FALSE(ulvo_symmetry_decrypt2(sealed.substr(0, 8), kKey));
  EXPECT_FALSE(ulvo_symmetry_decrypt2(sealed.substr(0, 17), kKey));
  sealed.back() ^= 1;
  EXPECT_FALSE(ulvo_symmetry_decrypt2(sealed, kKey));

  // One pair of blocks whose head claims more padding than there is room for.
  std::string text(16, '\0');
  text[0] = 7;
  for (size_t at : {0, 8}) TeaEncryptECB(&text[at], kKey.data(), &text[at]);
  EXPECT_FALSE(ulvo_symmetry_decrypt2(text, kKey));
}

}  // namespace
