#include <gtest/gtest.h>

#include "app/common/text/ChineseToPinyin.h"

TEST(Pinyin, SpellsGroupsAndSortsNames) {
  const struct {
    const char* text;
    const char* letters;
    char section;
    const char* key;
  } cases[] = {
      {"中国", "ZHONGGUO", 'Z', "ZHONGGUO"},
      {"ab中1 .", "ABZHONG1 .", 'A', "0ABZHONG1 ."},
      {"7月", "7YUE", '#', "07YUE"},
      {"啊埃鞍厘座", "AAIANLIZUO", 'A', "AAIANLIZUO"},  // the ends of runs
      {"驴女略", "LUNULUE", 'L', "LUNULUE"},
      {"亍兀丐廿齄", "CHUWUGAINIANZHA", 'C', "CHUWUGAINIANZHA"},  // ordered by radical
      {"啊呒嗯", "AMN", 'A', "AMN"},
      {"一丨丿丶😀國", "YI", 'Y', "YI"},
      {"，。", "", '#', "，。"},
      {"é", "", '#', "é"},
  };
  for (const auto& one : cases) {
    EXPECT_EQ(pinyin(one.text).toStdString(), one.letters) << one.text;
    EXPECT_EQ(sortedPinyin(one.text).toStdString(), one.key) << one.text;
    EXPECT_EQ(ChineseToPinyin::sortSectionTitle(one.text), one.section) << one.text;
  }
  EXPECT_TRUE(pinyin("").isNull());
  EXPECT_FALSE(pinyin("。").isNull());
  EXPECT_EQ(ChineseToPinyin::sortSectionTitle(""), '#');
}
