#include <gtest/gtest.h>

#include <random>

#include "app/common/items/ItemSet.h"
#include "app/common/text/ShortTexts.h"
#include "app/shared/screens/HexColor.h"
#include "app/shared/screens/list/ZVCollectionViewFlowLayout.h"
#include "platform/ui/driver/ImageHost.h"

namespace {

struct Thing final : platform::Model {
  explicit Thing(int name) : name(name) {}
  bool isEqual(const Model& other) const override {
    const auto* thing = dynamic_cast<const Thing*>(&other);
    return thing && thing->name == name;
  }
  size_t hash() const override { return name % 64; }  // many things share one
  int name;
};

std::vector<int> namesOf(const ItemSet& set) {
  std::vector<int> names;
  for (const ListItem& item : set.items()) names.push_back(item.as<Thing>()->name);
  return names;
}

TEST(ItemSet, KeepsEqualItemsOnceAndInOrder) {
  std::mt19937 random(1);
  ItemSet set;
  std::vector<int> expected;
  for (int step = 0; step < 20'000; ++step) {
    const int name = static_cast<int>(random() % 300);
    const ListItem item = std::make_shared<Thing>(name);
    const auto found = std::find(expected.begin(), expected.end(), name);
    const bool known = found != expected.end();
    ASSERT_EQ(set.contains(item), known);
    if (step % 5'000 == 4'999) {
      set.clear();
      expected.clear();
    } else if (random() % 2 == 0) {
      ASSERT_EQ(set.add(item), !known);
      if (!known) expected.push_back(name);
    } else {
      ASSERT_EQ(set.remove(item), known);
      if (known) expected.erase(found);
    }
    ASSERT_EQ(set.size(), expected.size());
    if (step % 100 == 0) {
      ASSERT_EQ(namesOf(set), expected);
    }
  }
}

TEST(HexColor, ReadsShortAndLongForms) {
  const struct {
    const char* text;
    QRgb color;
  } cases[] = {{"#fff", 0xFFFFFFFF},  {"FFF", 0xFFFFFFFF},     {"#19 85", 0},
               {"8F00", 0x88FF0000},  {"#1985F3", 0xFF1985F3}, {"80FF0000", 0x80FF0000},
               {"12345", 0x00000000}, {"", 0x00000000},        {"#xyz", 0xFF000000}};
  for (const auto& [text, color] : cases) EXPECT_EQ(colorWithHexString(text).rgba(), color) << text;
  EXPECT_EQ(colorWithIntValue(0x367BE7).rgba(), 0xFF367BE7);
}

TEST(ShortTexts, SizesHaveOneDecimalAndAUnit) {
  const struct {
    int64_t bytes;
    const char* text;
  } cases[] = {{0, "0.0B"},      {1023, "1023.0B"},  {1024, "1.0KB"},
               {1536, "1.5KB"},  {1048576, "1.0MB"}, {int64_t(1) << 60, "1024.0PB"},
               {-2048, "-2.0KB"}};
  for (const auto& [bytes, text] : cases) EXPECT_EQ(formatFileSize(bytes), text);
}

TEST(Grid, ItemsAreWholePixelsWide) {
  const ui::ImageHost host({375, 667}, 2);
  for (int columns = 1; columns <= 10; ++columns) {
    ZVCollectionViewFlowLayout grid;
    grid.setColumnCount(columns);
    const double width = columns * grid.itemSize().width() + (columns - 1) * grid.itemSpacing();
    EXPECT_NEAR(width, 375, 0.001) << columns;
    if (columns == 4) {
      EXPECT_EQ(grid.itemSize(), QSizeF(93, 93));
      EXPECT_EQ(grid.itemSpacing(), 1);
    }
  }
  ZVCollectionViewFlowLayout grid;
  grid.setColumnCount(7);
  ZVCollectionViewFlowLayout copy;
  copy.copyFrom(grid);
  EXPECT_EQ(copy.itemSize(), grid.itemSize());
  copy.changeItemSizeWithColumnCount(4);
  EXPECT_EQ(copy.columnCount(), 7) << "a zoom keeps its count until it ends";
}

}  // namespace
