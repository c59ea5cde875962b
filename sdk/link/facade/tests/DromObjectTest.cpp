#include <gtest/gtest.h>

#include "base/testing/QuietLog.h"
#include "sdk/link/facade/drom/NewQEL_DromObject.h"
#include "sdk/link/facade/drom/NewQEL_DromStreams.h"

namespace {

using platform::field;
using platform::RecordTable;

struct Item final : NewQEL_DromObject {
  int64_t id = 0;
  QString name;
  QByteArray blob;
  float ratio = 0;
  QVariantMap detail;
  QList<std::shared_ptr<Item>> children;

  static const RecordTable& fields() {
    static const auto table = RecordTable::of<Item>(
        "Item", nullptr,
        {field<&Item::id>("id", 0, true), field<&Item::name>("name", 1, true),
         field<&Item::blob>("blob", 2), field<&Item::ratio>("ratio", 3),
         field<&Item::detail>("detail", 4), field<&Item::children>("children", 20)});
    return table;
  }
  const RecordTable& recordTable() const override { return fields(); }
};

std::shared_ptr<Item> unpack(const QByteArray& hex) {
  return NewQEL_DromObject::fromData<Item>(QByteArray::fromHex(hex));
}

TEST(DromObject, PacksToTheFormatsBytesAndBack) {
  Item item;
  item.id = 5'000'000'000;
  item.name = "é";
  item.blob = QByteArray("\0", 1);
  item.ratio = 1;
  item.detail = {{"k", -1}};
  item.children = {std::make_shared<Item>()};
  const QByteArray hex =
      "03000000012a05f200"
      "1602c3a9"
      "2d00000100"
      "343f800000"
      "48000106016b10ff"
      "f9140001"
      "0a"
      "0c"
      "1600"
      "3400000000"
      "0b";
  EXPECT_EQ(item.toData().toHex(), hex);

  const auto back = unpack(hex);
  ASSERT_TRUE(back);
  EXPECT_EQ(back->toData().toHex(), hex);
  EXPECT_TRUE(back->children.first()->name.isNull()) << "an empty text reads as none";
}

TEST(DromObject, RefusesWhatIsDamagedOrForeign) {
  const base::testing::QuietLog quiet;
  const std::pair<const char*, QByteArray> cases[] = {
      {"no bytes", ""},
      {"a required field is missing", "0005"},
      {"a number for a text",
       "0005"
       "1007"},
      {"a text for a number",
       "060161"
       "1600"},
      {"a length beyond the end",
       "0005"
       "177fffffff61"},
      {"a count beyond the end",
       "0005"
       "1600"
       "f914027fffffff"},
      {"an empty key",
       "0005"
       "1600"
       "4800010600"
       "1001"},
      {"endless nesting", QByteArray("0c1600f91400010a").repeated(5000)}};
  for (const auto& [name, hex] : cases) EXPECT_FALSE(unpack(hex)) << name;

  NewQEL_DromOutputStream stream;
  EXPECT_THROW(stream.writeAnything({}, 0, true), DROM_ERROR);
  EXPECT_THROW(stream.writeAnything(QDateTime::fromSecsSinceEpoch(1), 0, false), DROM_ERROR);
}

}  // namespace
