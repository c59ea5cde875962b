#include "sdk/runtime/XpText.h"

#include <gtest/gtest.h>

#include "sdk/runtime/XpSystem.h"

namespace {

TEST(RuntimeText, FindsAndCutsByItsOwnRules) {
  EXPECT_EQ(xp::find("xxabcxx", "ABC", 0, true), 2);
  EXPECT_EQ(xp::find("xxabcxx", "ABC"), -1);
  EXPECT_EQ(xp::find("abab", "ab", 1), 2);
  EXPECT_EQ(xp::find("ab", "ab", 2), -1);
  EXPECT_EQ(xp::reversefind("a/b/c", "/"), 3);
  EXPECT_EQ(xp::reversefind("a/b/c", "/", 2), 1);
  EXPECT_EQ(xp::reversefind("a/b/c", ""), -1);

  const std::string text = "twelve chars";
  EXPECT_EQ(xp::substr(text, 0), text);
  EXPECT_EQ(xp::substr(text, 7, 0), "chars");
  EXPECT_EQ(xp::substr(text, 7, 3), "cha");
  EXPECT_EQ(xp::substr(text, 5, 10), "");
  EXPECT_EQ(xp::substr(text, 13), "");
}

TEST(RuntimeText, ConvertsWholeTextsOrNone) {
  EXPECT_EQ(xp::utf16("a中😀"), u"a中😀");
  EXPECT_EQ(xp::utf8(u"a中😀"), "a中😀");
  EXPECT_EQ(xp::gbk("中a"),
            "\xD6\xD0"
            "a");
  EXPECT_EQ(xp::fromGbk("\xD6\xD0"), "中");
  EXPECT_FALSE(xp::utf16("a\xFF"));
  EXPECT_FALSE(xp::gbk("😀"));
  EXPECT_FALSE(xp::utf16(""));
}

TEST(RuntimeText, ReadsOnlyWholeNumbersThatFit) {
  const struct {
    const char* text;
    bool whole;
    uint32_t number;
  } cases[] = {
      {" +42 ", true, 42},
      {"4294967295", true, 4294967295},
      {"4294967296", false, 0},
      {"0xFFFFfffe", true, 0xFFFFFFFE},
      {"0x100000000", false, 0},
      {"12a", false, 12},
      {"", false, 0},
      {"  ", true, 0},
      {"0x", true, 0},
      {"-1", false, 0},
  };
  for (const auto& each : cases) {
    uint32_t number = 7;
    EXPECT_EQ(xp_str2uint32(each.text, number), each.whole) << each.text;
    EXPECT_EQ(number, each.number) << each.text;
  }
}

}  // namespace
