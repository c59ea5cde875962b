#include "platform/foundation/files/KeyValueStore.h"

#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <map>
#include <random>
#include <thread>

#include "base/testing/ResourceLimit.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"

namespace platform {
namespace {

class KeyValueStoreTest : public ::testing::Test {
 protected:
  KeyValueStoreTest() { setRootFolder(QString::fromStdString(folder_.path().string())); }
  static QByteArray walked(const KeyValueStore& store, const QByteArray& prefix = {}) {
    QByteArray all;
    EXPECT_TRUE(store.walk(
        [&](const QByteArray& key, const QByteArray& value) {
          all += key + '=' + value + ' ';
          return key != "stop";
        },
        prefix));
    return all;
  }
  base::testing::TempFolder folder_;
  const QString name_ = "taskdb/10001/upload.db";
};

TEST_F(KeyValueStoreTest, KeepsItsContentAndSharesOneHandle) {
  auto store = KeyValueStore::open(name_);
  ASSERT_TRUE(store);
  EXPECT_EQ(KeyValueStore::open(name_), store);
  EXPECT_TRUE(store->put("b", "2"));
  EXPECT_TRUE(store->put("a", QByteArray("\0", 1)));
  EXPECT_TRUE(
      store->write({{"a", "1"}, {"a2", "x"}, {"b", std::nullopt}, {"stop", ""}, {"z", ""}}));
  EXPECT_FALSE(KeyValueStore::destroy(name_));

  store.reset();
  store = KeyValueStore::open(name_);
  EXPECT_EQ(walked(*store), "a=1 a2=x stop= ");
  EXPECT_EQ(walked(*store, "a"), "a=1 a2=x ");
  EXPECT_EQ(store->get("z"), "");
  EXPECT_FALSE(store->get("b"));

  store.reset();
  EXPECT_TRUE(KeyValueStore::destroy(name_));
  EXPECT_EQ(walked(*KeyValueStore::open(name_)), "");
}

TEST_F(KeyValueStoreTest, RepairsADamagedStore) {
  KeyValueStore::open(name_)->put("kept", "value");
  ASSERT_TRUE(files::replace(libraryFolder() + '/' + name_ + "/CURRENT", "nonsense"));
  const auto store = KeyValueStore::open(name_);
  ASSERT_TRUE(store);
  EXPECT_EQ(store->get("kept"), "value");
}

TEST_F(KeyValueStoreTest, ARepairKeepsTheNewestValueOfAKey) {
  for (const char* value : {"old", "new"}) KeyValueStore::open(name_)->put("key", value);
  KeyValueStore::open(name_);  // by now, each value has a table
  const QString folder = libraryFolder() + '/' + name_ + '/';
  // As when the database has merged old tables after it had written the new one.
  ASSERT_TRUE(files::move(folder + "000005.ldb", folder + "000099.ldb"));
  ASSERT_TRUE(files::replace(folder + "CURRENT", "nonsense"));
  EXPECT_EQ(KeyValueStore::open(name_)->get("key"), "new");
}

TEST_F(KeyValueStoreTest, ADamagedBlockCostsOnlyWhatItHasHit) {
  constexpr qsizetype kBlock = 4096;
  constexpr int kCount = 120;
  std::mt19937 random;
  const auto add = [&](const QByteArray& prefix) {
    const auto store = KeyValueStore::open(name_);
    EXPECT_FALSE(store->mayLackRecords());
    for (int i = 0; i < kCount; ++i) {
      QByteArray value(250, 0);
      std::ranges::generate(value, std::ref(random));
      // Some can be compressed.
      store->put(prefix + QByteArray::number(1000 + i), value + (i % 40 < 20 ? value : "more"));
    }
  };
  add("old");
  add("new");  // the others went into a table
  const std::string folder = (libraryFolder() + '/' + name_ + '/').toStdString();
  const std::filesystem::path whole = folder_ / "whole";
  std::filesystem::copy(folder, whole);

  const std::map<std::string, std::function<void(QByteArray&, qsizetype)>> damages = {
      {"overwritten",
       [](QByteArray& file, qsizetype at) { file.replace(at, 16, "sixteen letters!"); }},
      {"emptied",
       [](QByteArray& file, qsizetype at) { file.replace(at, kBlock, QByteArray(kBlock, 0)); }},
      {"cut", [](QByteArray& file, qsizetype at) { file.truncate(at); }},
  };
  const auto count = [](const KeyValueStore& store) {
    int records = 0;
    EXPECT_TRUE(store.walk([&](const auto&, const auto&) { return ++records; }));
    return records;
  };
  for (const auto& file : std::filesystem::directory_iterator(whole)) {
    const QString name = QString::fromStdString(file.path().filename());
    const QByteArray content = *files::read(QString::fromStdString(file.path()));
    for (qsizetype at = 0; at < content.size(); at += 2 * kBlock) {
      for (const auto& [kind, damage] : damages) {
        SCOPED_TRACE(name.toStdString() + " " + kind + " at " + std::to_string(at));
        std::filesystem::remove_all(folder);
        std::filesystem::copy(whole, folder);
        QByteArray damaged = content;
        damage(damaged, at);
        ASSERT_TRUE(files::replace(QString::fromStdString(folder) + name, damaged));
        const bool holdsRecords = name.endsWith(".ldb") || name.endsWith(".log");
        const qsizetype hit = kind == "cut" ? content.size() - at : kBlock;
        // Those that share a block of the table with it go, too.
        const qsizetype lost = holdsRecords ? kCount * hit / content.size() + 30 : 0;

        int left = 0;
        {
          const base::testing::ResourceLimit fullDisk(RLIMIT_FSIZE, 0);
          const auto store = KeyValueStore::open(name_);
          ASSERT_TRUE(store);
          left = count(*store);
          EXPECT_GE(left, 2 * kCount - lost);
        }
        auto store = KeyValueStore::open(name_);
        ASSERT_TRUE(store);
        EXPECT_EQ(count(*store), left);
        const bool looksWhole = name.endsWith(".log") && kind == "cut";  // it may end anywhere
        EXPECT_TRUE(left == 2 * kCount || looksWhole || store->mayLackRecords());
        EXPECT_TRUE(store->put("later", "2"));
        store.reset();
        store = KeyValueStore::open(name_);
        EXPECT_EQ(count(*store), left + 1);
        EXPECT_EQ(store->get("later"), "2");
      }
    }
  }
}

TEST_F(KeyValueStoreTest, KeepsWhatIsWrittenAfterTheDiskWasFull) {
  auto store = KeyValueStore::open(name_);
  ASSERT_TRUE(store->put("before", "1"));
  {
    const base::testing::ResourceLimit fullDisk(RLIMIT_FSIZE, 4000);
    EXPECT_FALSE(store->put("cut off", QByteArray(5000, 'x')));
    EXPECT_EQ(store->get("before"), "1");
  }
  EXPECT_TRUE(store->put("later", "2"));
  store.reset();
  EXPECT_EQ(walked(*KeyValueStore::open(name_)), "before=1 later=2 ");
}

TEST_F(KeyValueStoreTest, CanBeReadWhenItIsOpenedOnAFullDisk) {
  KeyValueStore::open(name_)->put("before", "1");
  std::shared_ptr<KeyValueStore> store;
  {
    const base::testing::ResourceLimit fullDisk(RLIMIT_FSIZE, 0);
    store = KeyValueStore::open(name_);
    ASSERT_TRUE(store);
    EXPECT_EQ(walked(*store), "before=1 ");
    EXPECT_FALSE(store->put("refused", "2"));
    EXPECT_EQ(store->get("before"), "1");
  }
  EXPECT_TRUE(store->put("later", "3"));
  store.reset();
  EXPECT_EQ(walked(*KeyValueStore::open(name_)), "before=1 later=3 ");
}

TEST_F(KeyValueStoreTest, IsNotTakenForEmptyWhenItCannotBeReadJustNow) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "this sanitizer needs descriptors itself to look at an object";
#endif
  KeyValueStore::open(name_)->put("kept", "1");
  for (rlim_t descriptors = 0; descriptors < 40; ++descriptors) {
    const base::testing::ResourceLimit few(RLIMIT_NOFILE, descriptors);
    const auto store = KeyValueStore::open(name_);
    EXPECT_TRUE(!store || store->get("kept") == "1") << descriptors;
  }
  EXPECT_EQ(walked(*KeyValueStore::open(name_)), "kept=1 ");
}

TEST_F(KeyValueStoreTest, CanBeReadOnAFullDiskHoweverMuchItsJournalHolds) {
  const QByteArray large(5 << 20, 'x');
  KeyValueStore::open(name_)->put("large", large);
  const base::testing::ResourceLimit fullDisk(RLIMIT_FSIZE, 0);
  const auto store = KeyValueStore::open(name_);
  ASSERT_TRUE(store);
  EXPECT_TRUE(store->get("large") == large);
}

TEST_F(KeyValueStoreTest, OpensWhileAnotherThreadClosesIt) {
  std::atomic<int> failed = 0;
  {
    std::vector<std::jthread> threads;
    for (int i = 0; i < 3; ++i) {
      threads.emplace_back([&] {
        for (int round = 0; round < 100; ++round) failed += !KeyValueStore::open(name_);
      });
    }
  }
  EXPECT_EQ(failed, 0);
}

}  // namespace
}  // namespace platform
