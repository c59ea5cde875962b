#include <gtest/gtest.h>

#include <QJsonArray>

#include "base/Simulation.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/records/Json.h"
#include "platform/foundation/text/Dates.h"
#include "platform/foundation/text/NameOrder.h"
#include "platform/foundation/text/Text.h"

namespace platform {
namespace {

TEST(DateFormat, FollowsThePhonesPatternsInAnyZone) {
  const auto date = QDateTime::fromMSecsSinceEpoch(1'468'549'805'000, Qt::UTC);
  const auto hongKong = DateFormat::of(QString::fromUtf8("yyyy年M月d日 HH:mm"), "Asia/Hong_Kong");
  EXPECT_EQ(hongKong->text(date), QString::fromUtf8("2016年7月15日 10:30"));
  EXPECT_EQ(DateFormat::of("EEE, d MMM yyyy", "GMT", "en_US")->text(date), "Fri, 15 Jul 2016");
  const auto plain = DateFormat::of("yyyy-MM-dd HH:mm:ss", "Asia/Hong_Kong");
  EXPECT_EQ(plain->date("2016-07-15 10:30:05"), date);
  EXPECT_FALSE(plain->date("2016-13-40 10:30:05").isValid());
  EXPECT_FALSE(plain->date("soon").isValid());
  EXPECT_TRUE(plain->text({}).isNull());
  EXPECT_EQ(DateFormat::of("yyyy-MM-dd HH:mm:ss", "Asia/Hong_Kong"), plain);
}

TEST(NameOrder, PutsChineseBySoundAndDigitsByValue) {
  const QStringList expected{"1.jpg",
                             "2.jpg",
                             "10.jpg",
                             QString::fromUtf8("安"),
                             QString::fromUtf8("北京"),
                             QString::fromUtf8("中"),
                             "a",
                             "B"};
  QStringList names = expected;
  std::reverse(names.begin(), names.end());
  std::sort(names.begin(), names.end(),
            [](const QString& a, const QString& b) { return nameSortKey(a) < nameSortKey(b); });
  EXPECT_EQ(names, expected);
}

TEST(Text, BecomesGb18030) {
  EXPECT_EQ(toGb18030(QString::fromUtf8("a中\U0001F600")), QByteArray("a\xd6\xd0\x94\x39\xfc\x36"));
}

TEST(Json, KeepsIntegersAndKindsApart) {
  const QJsonObject object =
      jsonObject(R"({"big":9007199254740993,"text":"2","half":1.5,"yes":true,"name":""})");
  EXPECT_EQ(jsonInteger(object["big"]), 9007199254740993);
  EXPECT_EQ(jsonInteger(object["text"]), 2);
  EXPECT_EQ(jsonInteger(object["half"]), 1);
  EXPECT_FALSE(jsonInteger(object["yes"]));
  EXPECT_FALSE(jsonInteger(object["missing"]));
  EXPECT_FALSE(jsonText(object["name"]).isNull());
  EXPECT_TRUE(jsonText(object["big"]).isNull());
  EXPECT_EQ(toJsonInOrder({{"b", 1}, {"a\"", QJsonArray{"x", true}}}),
            R"({"b":1,"a\"":["x",true]})");
}

TEST(Bundle, KnowsTheProgramAndItsResources) {
  const auto bundle = Bundle::main();
  EXPECT_EQ(bundle->text("CFBundleName"), "Zelvar");
  EXPECT_TRUE(bundle->text("missing").isNull());
  EXPECT_TRUE(files::isFile(bundle->resource("Info", "plist")));
  EXPECT_TRUE(bundle->resource("missing", "js").isNull());
}

TEST(DeviceFacts, TheIdentifierIsMadeOnceForAllRuns) {
  const base::testing::TempFolder folder;
  QStringList identifiers;
  base::Simulation machine(1);
  for (const char* run : {"first", "second"}) {
    machine.call(machine.start(run), [&] {
      setRootFolder(QString::fromStdString(folder.path().string()));
      identifiers << deviceIdentifier();
    });
  }
  EXPECT_EQ(identifiers[0].size(), 36);
  EXPECT_EQ(identifiers[0], identifiers[1]);
}

}  // namespace
}  // namespace platform
