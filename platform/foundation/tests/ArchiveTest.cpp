#include "platform/foundation/Archive.h"

#include <gtest/gtest.h>

#include "base/Log.h"
#include "base/RandomSource.h"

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

TEST(Archive, DamagedBytesGiveNone) {
  base::setLogLevel(base::LogLevel::error);
  const QByteArray good = Archive::write(*someFolder());
  for (qsizetype size = 0; size < good.size(); ++size) {
    EXPECT_FALSE(Archive::read<Folder>(good.left(size)).isValid()) << size;
  }
  EXPECT_FALSE(Archive::read<>(good + 'x').isValid());
  EXPECT_FALSE(Archive::read<>("\x01" + QByteArray("\x0c\x01").repeated(100'000)).isValid());
  for (int i = 0; i < 20'000; ++i) {
    QByteArray bad = good;
    bad[static_cast<qsizetype>(base::random().below(uint64_t(bad.size())))] =
        static_cast<char>(base::random().next());
    Archive::read<Folder>(bad);
  }
  base::setLogLevel(base::LogLevel::warning);
}

}  // namespace
}  // namespace platform
