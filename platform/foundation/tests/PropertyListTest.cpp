#include "platform/foundation/records/PropertyList.h"

#include <gtest/gtest.h>

#include <QDateTime>

#include "base/RandomSource.h"

namespace platform {
namespace {

const QDateTime kDate = QDateTime::fromString("2016-07-15T02:30:05Z", Qt::ISODate);

QVariantMap everything() {
  return {{"text", QString::fromUtf8("a<&>\u4e2d\U0001F600")},
          {"empty", QString("")},
          {"long", QString(300, 'x')},
          {"yes", true},
          {"no", false},
          {"zero", 0},
          {"small", -1},
          {"large", std::numeric_limits<qlonglong>::max()},
          {"lowest", std::numeric_limits<qlonglong>::min()},
          {"beyond", std::numeric_limits<qulonglong>::max()},
          {"real", 0.1},
          {"date", kDate},
          {"bytes", QByteArray("\0\xff", 2)},
          {"no bytes", QByteArray("")},
          {"list", QVariantList{1, "two", QVariantList{}, QVariantMap{{"k", 3}}}}};
}

TEST(PropertyList, BothFormsKeepEveryKindOfValue) {
  for (const auto form : {PropertyList::Form::binary, PropertyList::Form::xml}) {
    const QVariant read = PropertyList::read(PropertyList::write(everything(), form));
    EXPECT_EQ(read, PropertyList::plain(everything()));
    EXPECT_EQ(read.toMap()["yes"].typeId(), QMetaType::Bool);
    EXPECT_EQ(read.toMap()["zero"].typeId(), QMetaType::LongLong);
  }
}

// Worked out by hand from the format's description.
TEST(PropertyList, ReadsAndWritesThePublicBinaryForm) {
  const QByteArray bytes = QByteArray::fromHex(
      "62706c6973743030"  // header
      "5161"              // 0: "a"
      "1007"              // 1: 7
      "d10001"            // 2: {0: 1}
      "080a0c"            // places
      "000000000000"
      "01"
      "01"
      "0000000000000003"
      "0000000000000002"
      "000000000000000f");
  EXPECT_EQ(PropertyList::read(bytes), QVariantMap({{"a", 7}}));
  EXPECT_EQ(PropertyList::write(QVariantMap{{"a", 7}}), bytes);
}

TEST(PropertyList, RefusesWhatDoesNotFit) {
  EXPECT_TRUE(PropertyList::write({}).isNull());
  EXPECT_TRUE(PropertyList::write(QVariantList{QString()}).isNull());
  EXPECT_TRUE(
      PropertyList::write(QVariantMap{{"url", QVariant::fromValue(std::pair(1, 2))}}).isNull());
  EXPECT_TRUE(PropertyList::write(QString(QChar(1)), PropertyList::Form::xml).isNull());
}

TEST(PropertyList, DamagedBytesGiveNoneAndStayCheap) {
  const QByteArray good = PropertyList::write(everything());
  for (qsizetype size = 0; size < good.size(); ++size) {
    EXPECT_FALSE(PropertyList::read(good.left(size)).isValid()) << size;
  }
  for (int i = 0; i < 20'000; ++i) {
    QByteArray bad = good;
    bad[static_cast<qsizetype>(base::random().below(uint64_t(bad.size())))] =
        static_cast<char>(base::random().next());
    PropertyList::read(bad);
  }
  // Each list names the next one fifteen times: 15 to the power of 40 elements.
  QByteArray bomb = "bplist00";
  QByteArray places;
  for (char i = 0; i < 40; ++i) {
    places += static_cast<char>(bomb.size());
    bomb += '\xa5' + QByteArray(5, static_cast<char>(i + 1));
  }
  const auto table = static_cast<char>(bomb.size());
  bomb += places + QByteArray(6, '\0') + "\x01\x01" + QByteArray(7, '\0') + char(40) +
          QByteArray(8, '\0') + QByteArray(7, '\0') + table;
  EXPECT_FALSE(PropertyList::read(bomb).isValid());
  // Well formed: seven such lists and a boolean, 78,125 values in 91 bytes.
  QByteArray wide = bomb.left(8 + 7 * 6) + '\x09';
  wide += places.left(8) + QByteArray(6, '\0') + "\x01\x01" + QByteArray(7, '\0') + char(8) +
          QByteArray(15, '\0') + char(wide.size());
  EXPECT_FALSE(PropertyList::read(wide).isValid());
  wide[wide.size() - 9] = 5;  // from the last two lists on
  EXPECT_EQ(PropertyList::read(wide).toList().size(), 5);
  EXPECT_FALSE(PropertyList::read("<plist><dict><key>a</key></dict></plist>").isValid());
  EXPECT_FALSE(PropertyList::read("<plist>" + QByteArray("<array>").repeated(100'000)).isValid());
}

}  // namespace
}  // namespace platform
