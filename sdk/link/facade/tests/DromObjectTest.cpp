#include <gtest/gtest.h>

#include "base/testing/QuietLog.h"
#include "sdk/link/facade/drom/NewQEL_DromObject.h"
#include "sdk/link/facade/drom/NewQEL_DromPropertyInfo.h"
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
  QVariantMap words;
  QList<std::shared_ptr<Item>> children;

  static const RecordTable& fields() {
    static const auto table = RecordTable::of<Item>(
        "Item", nullptr,
        {dromField<&Item::id>("dromv2_p_0_r_id"), field<&Item::name>("name", 1, true),
         field<&Item::blob>("blob", 2), field<&Item::ratio>("ratio", 3),
         field<&Item::detail>("detail", 4),
         dromField<&Item::words>("dromv2_p_5_o_words__b0x9i_M09ONSStringONSString"),
         dromField<&Item::children>("dromv2_p_20_o_children__b0x9i_VOItem")});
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

TEST(DromObject, RawBytesLieBetweenFields) {
  NewQEL_DromOutputStream output;
  output.writeTag(20, qelkel::Type::Float);
  output.writeRaw<int32_t>(0x3f800000);
  output.fillWithSize(2);
  output.writeAnything(5, 1, true);
  const QByteArray bytes = output.data();
  EXPECT_EQ(bytes.toHex(), "f4143f80000000001005");

  NewQEL_DromInputStream input(bytes);
  EXPECT_EQ(input.readHead().value().tag, 20);
  EXPECT_EQ(input.readRaw<float>(), 1);
  input.skipWithSize(2);
  EXPECT_EQ(input.readAnything(1, true), 5);
  EXPECT_FALSE(input.peakHead());
  EXPECT_THROW(input.readDataWithSize(1), DROM_ERROR);
}

TEST(DromObject, AContainerMustBeAsDescribed) {
  // {7: ["k"]}
  const QByteArray bytes = QByteArray::fromHex("080001000719000106016b");
  const auto read = [&](const QString& description) {
    const auto info =
        NewQEL_DromPropertyInfo::fromPropertyName("dromv2_p_0_r_a__b0x9i_" + description);
    return NewQEL_DromInputStream(bytes).readAnything(info.tag, info.flag, info.ext.value());
  };
  EXPECT_TRUE(read("M09ONSNumberVONSString").isValid());
  for (const char* wrong : {"M09ONSStringVONSString", "M09ONSNumberVONSData", "VONSString",
                            "ONSString", "M99ONSNumber", "MxxVV", "", "V_V"}) {
    EXPECT_THROW(read(wrong), DROM_ERROR) << wrong;
  }
}

TEST(DromObject, NoTwoNumbersBecomeOneKey) {
  // {1: 1, 4294967297: 2}
  const QByteArray bytes = QByteArray::fromHex(
      "08000200011001030000000100000001"
      "1002");
  EXPECT_THROW(NewQEL_DromInputStream(bytes).readAnything(0, true), DROM_ERROR);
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
      {"a number where texts are described",
       "0005"
       "1600"
       "5800010601611007"},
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
