#include "platform/foundation/records/Archive.h"

#include <gtest/gtest.h>

#include "base/Log.h"
#include "base/RandomSource.h"
#include "platform/foundation/records/PropertyListForms.h"

namespace platform {
namespace {

class Place : public Record {
 public:
  QString name;
  double latitude = 0;
  static const RecordTable& fields() {
    static const auto table = RecordTable::of<Place>(
        "Place", nullptr, {field<&Place::name>("_name"), field<&Place::latitude>("_latitude")});
    return table;
  }
  const RecordTable& recordTable() const override { return fields(); }
};

class Item : public Record {
 public:
  enum class Type { file = 1, note = 6 };
  QString name;
  uint64_t size = 0;
  bool isNew = false;
  Type type = Type::note;
  std::shared_ptr<Place> place;
  static const RecordTable& fields() {
    static const auto table = RecordTable::of<Item>(
        "Item", nullptr,
        {field<&Item::name>("_name"), field<&Item::size>("_size"), field<&Item::isNew>("_isNew"),
         field<&Item::type>("_type"), field<&Item::place>("_place")});
    return table;
  }
  const RecordTable& recordTable() const override { return fields(); }
};

class Folder : public Item {
 public:
  QList<std::shared_ptr<Item>> items;
  QHash<int, QVariant> extras;
  std::optional<int64_t> limit;
  Url link;
  QDateTime date;
  bool isOpen = false;
  static const RecordTable& fields() {
    static const auto table =
        RecordTable::of<Folder>("Folder", &Item::fields(),
                                {field<&Folder::items>("_items"), field<&Folder::extras>("_extras"),
                                 field<&Folder::limit>("_limit"), field<&Folder::link>("_link"),
                                 field<&Folder::date>("_date"), field<&Folder::isOpen>("_isOpen")});
    return table;
  }
  const RecordTable& recordTable() const override { return fields(); }
};

std::shared_ptr<Folder> someFolder() {
  auto folder = std::make_shared<Folder>();
  folder->name = QString::fromUtf8("\u76ee\u5f55");
  folder->size = std::numeric_limits<uint64_t>::max();
  folder->type = Item::Type::file;
  folder->place = std::make_shared<Place>();
  folder->place->latitude = 22.5;
  folder->items = {std::make_shared<Item>(), std::make_shared<Folder>()};
  folder->items[0]->name = QString(QChar(0xD800));  // half a pair, as a cut may leave it
  folder->extras = {{3, "42"}, {7, QVariantList{true, QByteArray("\0", 1), QVariant()}}};
  folder->limit = 0;
  folder->link = Url("zelvar://Search");
  folder->date = QDateTime::fromMSecsSinceEpoch(1'468'549'800'123, Qt::UTC);
  return folder;
}

TEST(Record, WalksTheMostDerivedClassFirstAndNarrowFieldsBeforeWideOnes) {
  std::string order;
  for (const Field* field : Folder::fields().fields()) order += field->name;
  EXPECT_EQ(order, "_isOpen_items_extras_limit_link_date_isNew_type_name_size_place");
}

TEST(Record, CopiesPrintsAndIsReachedByName) {
  const auto folder = someFolder();
  const auto copy = std::dynamic_pointer_cast<Folder>(folder->copied());
  ASSERT_TRUE(copy);
  EXPECT_EQ(copy->items[1], folder->items[1]) << "shared, not copied";
  EXPECT_EQ(copy->description(), folder->description());

  Item item;
  EXPECT_EQ(item.description(), "_isNew: 0\n_type: 6\n_size: 0\n");
  item.setValue(u"size", 7);
  item.setValue(u"_isNew", true);
  item.setValue(u"unknown", 1);
  item.setValue(u"name", 5);
  EXPECT_EQ(item.size, 7u);
  EXPECT_TRUE(item.isNew);
  EXPECT_TRUE(item.name.isNull()) << "a number is no text";
  EXPECT_EQ(item.value(u"size"), 7);
}

TEST(Archive, BringsARecordBackWhole) {
  const auto folder = someFolder();
  const auto read = Archive::readRecord<Folder>(Archive::write(*folder));
  ASSERT_TRUE(read);
  EXPECT_EQ(read->description(), folder->description());
  EXPECT_EQ(read->items[0]->name, folder->items[0]->name);
  EXPECT_TRUE(read->items[0]->recordTable().name() == "Item");
  EXPECT_EQ(read->limit, 0);
  EXPECT_EQ(read->extras, folder->extras);
  EXPECT_EQ(read->date, folder->date);
}

TEST(Archive, KeepsSetsAndMapsOfAnyKey) {
  const QSet<QString> ids{"a", "b", QString::fromUtf8("\u4e2d")};
  EXPECT_EQ(Archive::read<>(Archive::write(QVariant::fromValue(ids))).value<QSet<QString>>(), ids);
  const QVariantMap map{{"none", QVariant()}, {"zero", 0}, {"empty", QString("")}};
  EXPECT_EQ(Archive::read<>(Archive::write(map)), QVariantMap({{"zero", 0}, {"empty", ""}}));
  EXPECT_TRUE(Archive::write(QVariant::fromValue(std::pair(1, 2))).isNull());
}

TEST(Archive, DoesNotMakeClassesThatNobodyNamed) {
  const auto folder = someFolder();
  const auto ancestor = Archive::readRecord<Item>(Archive::write(*folder));
  ASSERT_TRUE(ancestor);
  EXPECT_EQ(ancestor->recordTable().name(), "Item");
  EXPECT_EQ(ancestor->name, folder->name);
  EXPECT_FALSE(Archive::read<Place>(Archive::write(*folder)).isValid());
}

// An archive of an earlier version, with a field that has gone and without those that came later.
TEST(Archive, ReadsOlderRecordsWithoutClassDefaults) {
  const QByteArray bytes = QByteArray(
      "\x01\x10\x01\x04Item\x05_gone\x03\x02\x05_name\x07\x01"
      "a\x00",
      26);
  const auto item = Archive::readRecord<Item>(bytes);
  ASSERT_TRUE(item);
  EXPECT_EQ(item->name, "a");
  EXPECT_EQ(int(item->type), 0);
}

/// Written by Python's plistlib as another app's archiver would: an item of a newer class, with a
/// text that can be changed, and a list that holds the item itself.
const QByteArray kForeignItem = QByteArray::fromHex(
    "62706c6973743030d401020304050636395924617263686976657258246f626a656374735424746f705824"
    "76657273696f6e5f100f4e534b657965644172636869766572a90708171b22272c303355246e756c6cd709"
    "0a0b0c0d0e0f101112131415165624636c617373565f6578747261565f69734e6577555f6e616d65565f70"
    "6c616365555f73697a65555f7479706580068005098002800410071001d20918191a594e532e737472696e"
    "6780036276ee5f55d21c1d1e1f5824636c61737365735a24636c6173736e616d65a31f20215f100f4e534d"
    "757461626c65537472696e67584e53537472696e67584e534f626a656374d309230c242526595f6c617469"
    "7475646580072340368000000000008000d20928292a5a4e532e6f626a656374738008a12b8001d21c1d2d"
    "2ea32e2f21594e657765724974656d544974656dd21c1d3132a2322155506c616365d21c1d3435a2352157"
    "4e534172726179d1373854726f6f74800112000186a000080011001b0024002900320044004e0054006300"
    "6a00710078007e0085008b00910093009500960098009a009c009e00a300ad00af00b400b900c200cd00d1"
    "00e300ec00f500fc010601080111011301180123012501270129012e0132013c014101460149014f015401"
    "57015f0162016701690000000000000201000000000000003a0000000000000000000000000000016e");

TEST(Archive, TheKeyedFormIsThatOfThePhonesOtherApps) {
  Item item;
  item.name = "a";
  item.place = std::make_shared<Place>();
  // Checked with Python's plistlib.
  EXPECT_EQ(Archive::writeKeyed(item).toHex().toStdString(),
            "62706c69737430305924617263686976657258246f626a656374735424746f70582476657273696f6e5f"
            "100f4e534b65796564417263686976657255246e756c6c5624636c617373565f69734e6577555f6e616d"
            "65565f706c616365555f73697a65555f747970658005088002800310001006d6060708090a0b0c0d0e0f"
            "101151615624636c617373595f6c617469747564658004230000000000000000d2141516175824636c61"
            "737365735a24636c6173736e616d6555506c616365584e534f626a656374a21b1c55506c616365d2191a"
            "1d1e5824636c61737365735a24636c6173736e616d65544974656d584e534f626a656374a22223544974"
            "656dd220212425a6051213181f2654726f6f748001d1282912000186a0d40001020304272a2b00080012"
            "001b00200029003b00410048004f0055005c00620068006a006b006d006f007100730080008200890093"
            "0095009e00a300ac00b700bd00c600c900cf00d400dd00e800ed00f600f900fe0103010a010f01110114"
            "01190000000000000201000000000000002d000000000000002c0000000000000122");

  const auto foreign = Archive::readRecord<Item>(kForeignItem);
  ASSERT_TRUE(foreign);
  EXPECT_EQ(foreign->description(),
            "_isNew: 1\n_type: 1\n_name: 目录\n_size: 7\n_place: _latitude: 22.5\n\n");

  const auto folder = someFolder();
  const auto read = Archive::readRecord<Folder>(Archive::writeKeyed(*folder, "object"));
  ASSERT_TRUE(read);
  EXPECT_EQ(read->description(), folder->description());
  EXPECT_EQ(read->items[0]->name, folder->items[0]->name);
  const QVariantList mixed{true, QByteArray("\0", 1), QVariant(), folder->date,
                           QVariantMap{{"none", QVariant()}, {"empty", QString("")}}};
  EXPECT_EQ(Archive::read<>(Archive::writeKeyed(mixed)),
            QVariantList(
                {true, QByteArray("\0", 1), QVariant(), folder->date, QVariantMap{{"empty", ""}}}));
}

TEST(Archive, AKeyedValueThatHoldsItselfIsRefused) {
  base::setLogLevel(base::LogLevel::error);
  for (const int copies : {1, 2, 100}) {
    const QVariant self = QVariant::fromValue(PropertyListUid{1});
    const QVariant list = QVariantMap{{"$class", QVariant::fromValue(PropertyListUid{2})},
                                      {"NS.objects", QVariantList(copies, self)}};
    const QVariantMap archive{
        {"$top", QVariantMap{{"root", self}}},
        {"$objects",
         QVariantList{"$null", list, QVariantMap{{"$classes", QVariantList{"NSArray"}}}}}};
    EXPECT_FALSE(Archive::read<>(writeBinaryPropertyList(archive)).isValid());
  }
  base::setLogLevel(base::LogLevel::warning);
}

TEST(Archive, DamagedBytesGiveNone) {
  base::setLogLevel(base::LogLevel::error);
  const QByteArray good = Archive::write(*someFolder());
  for (const QByteArray& whole : {good, kForeignItem}) {
    for (qsizetype size = 0; size < whole.size(); ++size) {
      EXPECT_FALSE(Archive::read<Folder>(whole.left(size)).isValid()) << size;
    }
    for (int i = 0; i < 20'000; ++i) {
      QByteArray bad = whole;
      bad[static_cast<qsizetype>(base::random().below(uint64_t(bad.size())))] =
          static_cast<char>(base::random().next());
      Archive::read<Folder>(bad);
    }
  }
  EXPECT_FALSE(Archive::read<>(good + 'x').isValid());
  EXPECT_FALSE(Archive::read<>("\x01" + QByteArray("\x0c\x01").repeated(100'000)).isValid());
  base::setLogLevel(base::LogLevel::warning);
}

}  // namespace
}  // namespace platform
