#include <gtest/gtest.h>

#include <thread>

#include "base/Simulation.h"
#include "base/testing/QuietLog.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/records/Archive.h"
#include "sdk/cloud/model/ModelTable.h"
#include "sdk/cloud/model/ZelvarSDKModel.h"

namespace {

using platform::Archive;

/// Gives every field a value of its own, found by trying each kind.
void fill(platform::Record& model, int& counter, int depth = 2) {
  for (const platform::Field* field : model.recordTable().fields()) {
    const QString text = QString("值%1").arg(++counter);
    QVariantList values{counter, text, text.toUtf8() + '\0',
                        QDateTime::fromMSecsSinceEpoch(counter, Qt::UTC),
                        QVariantMap{{text, text}}};
    if (field->nested) {
      if (depth == 0) continue;
      const platform::RecordPtr nested = field->nested()->make();
      fill(*nested, counter, depth - 1);
      values = {QVariant::fromValue(nested), QVariantList{QVariant::fromValue(nested)}};
    }
    const QVariant before = field->get(model);
    for (const QVariant& value : values) {
      if (field->get(model) == before) field->set(model, value);
    }
    EXPECT_NE(field->get(model), before) << field->name;
  }
}

template <class Model>
void expectRoundTrip(size_t fieldCount) {
  SCOPED_TRACE(Model::className);
  EXPECT_EQ(Model::fields().fields().size(), fieldCount);
  Model model;
  int counter = 10;
  fill(model, counter);
  const auto read = Archive::readRecord<Model>(Archive::write(model));
  ASSERT_TRUE(read);
  EXPECT_EQ(read->description(), model.description());
  EXPECT_EQ(copyOf(model)->description(), model.description());
}

// The models that the app stores, and those that nest all the others.
TEST(Models, ComeBackFromTheirArchivesAndCopiesAsTheyWere) {
  expectRoundTrip<ZelvarRecycleFile>(5 + 45 + 2);
  expectRoundTrip<ZelvarRecycleDir>(5 + 17 + 2);
  expectRoundTrip<ZelvarNote>(5 + 45 + 15);
  expectRoundTrip<ZelvarUser>(36);
  expectRoundTrip<ZelvarOrganization>(5);
  expectRoundTrip<ZelvarCloudConfig>(9);
  expectRoundTrip<ZelvarUpdateInfo>(6);
  expectRoundTrip<ZelvarYellowBarActivity>(8);
  expectRoundTrip<ZelvarPOI>(6);
  expectRoundTrip<ZelvarTag>(4);
  expectRoundTrip<ZelvarGroup>(6);
  expectRoundTrip<ZelvarFeed>(10);
  expectRoundTrip<ShareAlbumMessage>(8);
  expectRoundTrip<ZelvarClipBoardMsg>(4);
  expectRoundTrip<ZelvarReport41Item>(50);
}

TEST(Models, ADamagedArchiveGivesNone) {
  const base::testing::QuietLog quiet;
  ZelvarNote note;
  int counter = 10;
  fill(note, counter, 1);
  const QByteArray archive = Archive::write(note);
  for (qsizetype size = 0; size < archive.size(); ++size) {
    ASSERT_FALSE(Archive::readRecord<ZelvarNote>(archive.left(size))) << size;
  }
  EXPECT_FALSE(Archive::readRecord<ZelvarNote>(archive + '\0'));
  EXPECT_FALSE(Archive::readRecord<ZelvarDir>(archive));
}

/// What an older version might have stored under the same name.
class OlderNote : public ZelvarModel {
 public:
  using Self = OlderNote;
  static const platform::RecordTable& fields() {
    static const auto table = platform::RecordTable::of<Self>(
        "ZelvarNote", nullptr,
        {platform::field<&Self::number>("_name"), platform::field<&Self::text>("_size"),
         platform::field<&Self::text>("_gps"), platform::field<&Self::text>("_fid"),
         platform::field<&Self::text>("_dropped")});
    return table;
  }
  const platform::RecordTable& recordTable() const override { return fields(); }
  int number = 7;
  QString text = "7";
};

TEST(Models, AnEntryOfAnotherKindCountsAsMissing) {
  const auto note = Archive::readRecord<ZelvarNote>(Archive::write(OlderNote()));
  ASSERT_TRUE(note);
  EXPECT_EQ(note->fid(), "7");
  EXPECT_TRUE(note->name().isNull());
  EXPECT_EQ(note->size(), 0u);
  EXPECT_FALSE(note->gps());
  EXPECT_EQ(note->type(), 0);
}

class CityTag : public ZelvarTag {
  ZELVAR_MODEL(CityTag, ZelvarTag);
  ZELVAR_FIELD(QString, city, setCity);
  ZELVAR_FIELD(bool, visited, setVisited);
};

const platform::RecordTable& CityTag::fields() {
  return cloud::tableOf<CityTag>();
}

TEST(Models, ASubclassPutsItsFieldsFirstAndTheNarrowOnesAhead) {
  CityTag tag;
  tag.setCity("杭州");
  EXPECT_EQ(tag.description(), "_visited: 0\n_city: 杭州\n_tagId: 0\n");
}

TEST(Models, AreEqualByTheirIdentityAlone) {
  ZelvarFile file;
  ZelvarNote note;
  EXPECT_TRUE(file.isEqual(file));
  EXPECT_FALSE(file.isEqual(note));
  file.setFid("f");
  note.setFid("f");
  EXPECT_TRUE(file.isEqual(note));
  EXPECT_EQ(file.hash(), note.hash());

  ZelvarDir dir;
  ZelvarRecycleDir binned;
  dir.setDirkey(QByteArray("f\0a", 3));
  binned.setDirkey(QByteArray("f\0b", 3));
  EXPECT_FALSE(dir.isEqual(binned));
  binned.setDirkey(dir.dirkey());
  EXPECT_TRUE(dir.isEqual(binned));
  EXPECT_FALSE(dir.isEqual(file));
  EXPECT_TRUE(binned.isDir());
  EXPECT_FALSE(note.isDir());
}

TEST(Models, AFieldIsNeverSeenHalfWritten) {
  ZelvarFile file;
  std::atomic<bool> done = false;
  std::thread writer([&] {
    for (int round = 0; !done; ++round) {
      file.setName(QString(round % 64, QChar(round % 64 + 'A')));
      file.setDownloadUrl(file.name());
    }
  });
  int torn = 0;
  for (int round = 0; round < 200'000; ++round) {
    const QString text = round % 2 ? file.name() : file.downloadUrl();
    torn += text != QString(text.size(), QChar(static_cast<int>(text.size()) + 'A'));
  }
  done = true;
  writer.join();
  EXPECT_EQ(torn, 0);
}

TEST(Models, APlaceShowsItsAddressOnlyWhenItHasNoNames) {
  ZelvarPOI named;
  named.setNation_name("中国");
  named.setCity_name("");
  named.setName("西湖");
  named.setAddr("北山街");
  EXPECT_EQ(named.showName(), "中国 西湖");

  ZelvarPOI street;
  street.setAddr("北山街");
  EXPECT_EQ(street.showName(), "北山街");

  ZelvarPOI unknown;
  EXPECT_EQ(unknown.showName(), "");
  unknown.setName("late");
  EXPECT_EQ(unknown.showName(), "");
}

TEST(Models, OfflineDownloadIsOnUnlessSwitchedOff) {
  ZelvarCloudConfig config;
  EXPECT_TRUE(config.odDownload_enable());
  for (const auto& [text, on] : std::map<QString, bool>{{"0", false},
                                                        {"no", false},
                                                        {"", false},
                                                        {" -007", true},
                                                        {"true", true},
                                                        {"Y", true}}) {
    config.setKeyValueInfo({{"OdDownload_enable", text}});
    EXPECT_EQ(config.odDownload_enable(), on) << text.toStdString();
  }
}

TEST(Models, AnActivityIsNewOnlyWhileItRunsButKeepsItsFlag) {
  base::Simulation machine(1);
  const auto phone = machine.start("phone");
  ZelvarActivity activity;
  activity.setStartTime(1000);
  activity.setEndTime(2000);
  activity.setIsNew(true);
  for (const auto& [now, isNew] :
       std::map<int64_t, bool>{{999, false}, {1000, true}, {2000, true}, {2001, false}}) {
    machine.setWallMs(now);
    machine.call(phone, [&, isNew = isNew] {
      EXPECT_EQ(activity.isNew(), isNew);
      EXPECT_EQ(activity.value(u"_isNew"), true);
    });
  }
}

TEST(Models, ANotesSmallThumbnailComesOnlyFromThePictureStore) {
  base::Simulation machine(1);
  machine.call(machine.start("phone"), [] {
    base::Deployment settings;
    settings.setText("notes.picture_host", "pics.test");
    platform::setDeployment(settings);
    ZelvarNote note;
    note.setFid("n");
    EXPECT_TRUE(note.realThumbUrl().isNull());
    EXPECT_EQ(note.downloadKey(), "n");

    note.setThumbUrl("http://pics.test/a/0");
    EXPECT_EQ(note.thumbURLWithSize(128), "http://pics.test/a/70");
    EXPECT_EQ(note.thumbURLWithSize(1024), "http://pics.test/a/0");
    EXPECT_NE(note.downloadKey().toULongLong(), 0u);

    ZelvarNote other;
    other.setThumbUrl("http://web.test/a/0");
    EXPECT_EQ(other.realThumbUrl(), "http://web.test/a/0");
    EXPECT_NE(other.downloadKey(), note.downloadKey());
  });
}

}  // namespace
