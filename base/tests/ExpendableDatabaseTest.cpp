#include "base/ExpendableDatabase.h"

#include <gtest/gtest.h>

#include "base/Files.h"
#include "base/testing/TempFolder.h"

namespace base {
namespace {

TEST(ExpendableDatabase, HasAnotherGenerationWheneverItsRowsAreOthers) {
  const testing::TempFolder folder;
  const auto path = folder / "rows.db";
  ExpendableDatabase database(path, [](Database& opened) {
    opened.execute("CREATE TABLE IF NOT EXISTS rows (row INTEGER PRIMARY KEY)");
  });
  const auto add = [&] {
    int64_t row = 0;
    database.run([&](Database& opened) {
      opened.execute("INSERT INTO rows VALUES (NULL)");
      row = opened.handle().getLastInsertRowid();
    });
    return row;
  };
  EXPECT_EQ(add(), 1);
  const uint64_t first = database.generation();
  database.close();
  EXPECT_EQ(add(), 2);
  EXPECT_EQ(database.generation(), first);

  std::filesystem::remove(path);  // while it is open
  EXPECT_EQ(add(), 1);
  EXPECT_NE(database.generation(), first);

  const uint64_t second = database.generation();
  database.close();
  ASSERT_TRUE(replaceFile(path, std::string(9000, 'x')));
  EXPECT_THROW(add(), SQLite::Exception);
  EXPECT_EQ(add(), 1);
  EXPECT_NE(database.generation(), second);
}

}  // namespace
}  // namespace base
