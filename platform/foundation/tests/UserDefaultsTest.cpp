#include "platform/foundation/UserDefaults.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "base/Files.h"
#include "base/testing/ResourceLimit.h"
#include "base/testing/TempFolder.h"

namespace platform {
namespace {

class UserDefaultsTest : public ::testing::Test {
 protected:
  base::testing::TempFolder folder_;
  const QString path_ = QString::fromStdString((folder_ / "preferences").string());
};

TEST_F(UserDefaultsTest, AnotherRunReadsWhatWasSet) {
  {
    UserDefaults defaults(path_);
    EXPECT_TRUE(defaults.set("number", 42));
    EXPECT_TRUE(defaults.set("no", false));
    EXPECT_TRUE(defaults.set("text", "7 days"));
    EXPECT_TRUE(defaults.set("gone", 1));
    EXPECT_TRUE(defaults.set("gone", QString()));
    EXPECT_FALSE(defaults.set("number", QVariant::fromValue(std::pair(1, 2))));
  }
  UserDefaults defaults(path_);
  EXPECT_EQ(defaults.all(), (QVariantMap{{"number", 42}, {"no", false}, {"text", "7 days"}}));
  EXPECT_EQ(defaults.integer("text"), 7);
  EXPECT_TRUE(defaults.boolean("text"));
  EXPECT_EQ(defaults.integer("missing"), 0);
  EXPECT_FALSE(defaults.value("missing").isValid());
  EXPECT_TRUE(defaults.value("no").isValid());
  EXPECT_TRUE(defaults.text("missing").isNull());
}

TEST_F(UserDefaultsTest, AFallbackIsNeitherStoredNorCleared) {
  UserDefaults defaults(path_);
  defaults.setFallback("UserAgent", "Zelvar");
  EXPECT_EQ(defaults.text("UserAgent"), "Zelvar");
  defaults.set("UserAgent", "other");
  EXPECT_EQ(defaults.text("UserAgent"), "other");
  EXPECT_TRUE(defaults.clear());
  EXPECT_EQ(defaults.text("UserAgent"), "Zelvar");
  EXPECT_TRUE(UserDefaults(path_).all().isEmpty());
}

TEST_F(UserDefaultsTest, DamageCostsOnlyTheLastChange) {
  const auto damage = [this] { return base::replaceFile(path_.toStdString(), "garbage"); };
  ASSERT_TRUE(damage());
  EXPECT_TRUE(UserDefaults(path_).all().isEmpty());
  EXPECT_EQ(base::readFile(path_.toStdString() + ".damaged"), "garbage");
  for (const int number : {1, 2, 3}) EXPECT_TRUE(UserDefaults(path_).set("number", number));
  ASSERT_TRUE(damage());
  EXPECT_EQ(UserDefaults(path_).integer("number"), 2);
  EXPECT_EQ(UserDefaults(path_).integer("number"), 2);
  EXPECT_TRUE(UserDefaults(path_).clear());
  EXPECT_TRUE(std::filesystem::is_empty(folder_.path())) << "an older state is left";
}

TEST_F(UserDefaultsTest, AreClearedAlsoOnAFullDisk) {
  ASSERT_TRUE(UserDefaults(path_).set("user", "700100"));
  {
    const base::testing::ResourceLimit fullDisk(RLIMIT_FSIZE, 0);
    EXPECT_TRUE(UserDefaults(path_).clear());
  }
  EXPECT_TRUE(UserDefaults(path_).all().isEmpty());
}

TEST_F(UserDefaultsTest, AFileThatCannotBeReadJustNowIsNeitherSetAsideNorOverwritten) {
  ASSERT_TRUE(UserDefaults(path_).set("code", "1234"));
  std::optional<base::testing::ResourceLimit> noDescriptors(std::in_place, RLIMIT_NOFILE, 0);
  UserDefaults defaults(path_);
  EXPECT_FALSE(defaults.set("other", 1));
  noDescriptors.reset();
  EXPECT_TRUE(defaults.set("other", 1));
  EXPECT_EQ(UserDefaults(path_).text("code"), "1234");
}

TEST_F(UserDefaultsTest, RefusesWhatTheNextStartCouldNotRead) {
  UserDefaults defaults(path_);
  QVariant deep = 1;
  for (int i = 0; i < 1000; ++i) deep = QVariant(QVariantList(1, deep));
  EXPECT_TRUE(defaults.set("first", QByteArray(6 << 20, 'x')));
  EXPECT_FALSE(defaults.set("second", QByteArray(6 << 20, 'x')));
  EXPECT_FALSE(defaults.set("deep", deep));
  EXPECT_EQ(UserDefaults(path_).all().keys(), QStringList{"first"});
}

}  // namespace
}  // namespace platform
