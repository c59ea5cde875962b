#include "base/Files.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/records/Archive.h"
#include "sdk/link/facade/login/QelLoginResourceManager.h"
#include "sdk/link/facade/login/QelMigrationManager.h"
#include "sdk/link/facade/phone/NewQelCryptUtil.h"
#include "sdk/link/facade/phone/QelKeychainUserPass.h"
#include "sdk/link/facade/tests/LoginPhone.h"

namespace qel::testing {
namespace {

namespace fs = std::filesystem;
using Type = QelLoginType;

QelLoginResourceManager& store() {
  return *QelLoginResourceManager::sharedInstance();
}

QVariant numbered(const QHash<int, QVariant>& values) {
  return QVariant::fromValue(values);
}

class LoginStore : public ::testing::Test, protected LoginPhone {
 protected:
  /// The keychain's file and its copy are damaged while the block runs, after a restart.
  void whileTheKeychainIsUnreadable(const base::Block& block) {
    std::map<fs::path, std::string> sound;
    for (const auto& entry : fs::recursive_directory_iterator(folder.path())) {
      const fs::path name = entry.path().filename();
      if (name == "keychain" || name == "keychain.copy")
        sound[entry.path()] = base::readFile(entry.path()).value();
    }
    for (const auto& [file, bytes] : sound) ASSERT_TRUE(base::replaceFile(file, "unreadable"));
    restart();
    run(block);
    for (const auto& [file, bytes] : sound) ASSERT_TRUE(base::replaceFile(file, bytes));
  }
  static void writeOldFile(const QVariantMap& old) {
    const auto bytes = qel_TeaEncryptWithCommonCryptKey(platform::Archive::write(old));
    ASSERT_TRUE(platform::files::replace(QelMigrationManager::oldDataPath(), bytes.value()));
  }
  static bool hasOldFile() { return platform::files::exists(QelMigrationManager::oldDataPath()); }
};

TEST_F(LoginStore, AKeychainThatIsUnreadableForAMomentCostsNoAccount) {
  run([] {
    store().setUserLoginResource(Type::Authex, "1", {{29, QByteArray("b2")}});
    store().setUserLoginResource(Type::Authex, "1", {{30, QByteArray("key")}});
    EXPECT_TRUE(store().synchronizeToKeychain());
  });
  whileTheKeychainIsUnreadable([] {
    store().setUserLoginResource(Type::Authex, "2", {{1, 1}});
    EXPECT_FALSE(store().synchronizeToKeychain());
    QelMigrationManager::reverseMigrate();
    EXPECT_FALSE(hasOldFile());
  });
  run([] { EXPECT_TRUE(store().synchronizeToKeychain()); });
  restart();
  run([] {
    EXPECT_EQ(store().getUserLoginResource(Type::Authex).keys(), QStringList({"1", "2"}));
    EXPECT_EQ(store().getUserLoginResource(Type::Authex, "1"),
              QelLoginDictionary({{29, QByteArray("b2")}, {30, QByteArray("key")}}));
  });
}

TEST_F(LoginStore, TheOldFileMovesIntoTheStoreAtTheStartAndBack) {
  const QByteArray b2 = "b2";
  run([&] {
    writeOldFile({
        {"authexResInfos",
         QVariantMap{{"1", numbered({{3, b2}})}, {"2", numbered({})}, {"3", "no map"}}},
        {"authexLoginRes", QVariantMap{{"1", 1}, {"2", 5}}},
        {"authexAccInfos", QVariantMap{{"ada", "1"}}},
        {"oauthResInfos", QVariantMap{{"9", numbered({{5, "openid"}, {262, 77}})}}},
        {"oauthLoginRes", QVariantMap{{"9", "1"}}},
        {"anonymousResInfos", numbered({{3, b2}})},
        {"QelCloudLoginRes", QVariantMap{{"QelCloudWid", 42}, {"QelCloudB2", b2}}},
    });
  });
  const auto expectAccounts = [&] {
    const auto account = [](Type type, const char* id) {
      return store().getUserLoginResource(type, id);
    };
    EXPECT_FALSE(hasOldFile());
    EXPECT_EQ(store().getUserLoginResource(Type::Authex).keys(), QStringList({"1", "2"}));
    EXPECT_EQ(account(Type::Authex, "1"), QelLoginDictionary({{1, 1}, {29, b2}}));
    EXPECT_EQ(account(Type::Authex, "2"), QelLoginDictionary({{1, 0}}));
    EXPECT_EQ(account(Type::KX, "9"), QelLoginDictionary({{1, 0}, {14, "openid"}, {40, 77}}));
    EXPECT_EQ(account(Type::Gabblo, "9"), account(Type::KX, "9"));
    EXPECT_EQ(store().objectForKey("AuthexNameAccount2Uin").toMap()["ada"], "1");
  };
  restart();
  run(expectAccounts);
  run([&] {
    EXPECT_EQ(store().getUserLoginResource(Type::Anonymous, "999")[29], b2);
    EXPECT_EQ(store().getUserLoginResource(Type::WID, "42"),
              QelLoginDictionary({{1, 1}, {2, "42"}, {29, b2}}));
    QelMigrationManager::reverseMigrate();
    EXPECT_TRUE(store().getUserLoginResource(Type::Authex).isEmpty());
  });
  restart();
  run(expectAccounts);
}

/// Written by Python's plistlib as the archiver of older versions would: the account 1 with a
/// ticket and its key, and the account 2 without.
const QByteArray kFileOfAnOlderVersion = QByteArray::fromBase64(
    "YnBsaXN0MDDUAQIDBAUGBwpZJGFyY2hpdmVyWCR2ZXJzaW9uVCR0b3BYJG9iamVjdHNfEA9OU0tleWVkQXJjaGl2ZX"
    "ISAAGGoNEICVRyb290gAGvEBELDBcYGSAhIikqKywtNDcgPFUkbnVsbNMNDg8QERRWJGNsYXNzV05TLmtleXNaTlMu"
    "b2JqZWN0c4AMohITgAKAA6IVFoAEgA5eYXV0aGV4UmVzSW5mb3NeYXV0aGV4TG9naW5SZXPTDQ4PEBodohscgAWABq"
    "IeH4AHgA1RMVEy0w0ODxAjJqIkJYAIgAmiJyiACoALEAMQBEJiMkNrZXnSLi8wMVokY2xhc3NuYW1lWCRjbGFzc2Vz"
    "XxATTlNNdXRhYmxlRGljdGlvbmFyeaMwMjNcTlNEaWN0aW9uYXJ5WE5TT2JqZWN00w0ODxA1NqCg0w0ODxA4OqE5gA"
    "+hO4AQEAEACAARABsAJAApADIARABJAEwAUQBTAGcAbQB0AHsAgwCOAJAAkwCVAJcAmgCcAJ4ArQC8AMMAxgDIAMoA"
    "zQDPANEA0wDVANwA3wDhAOMA5gDoAOoA7ADuAPEA9QD6AQUBDgEkASgBNQE+AUUBRgFHAU4BUAFSAVQBVgAAAAAAAA"
    "IBAAAAAAAAAD0AAAAAAAAAAAAAAAAAAAFY");

TEST_F(LoginStore, TheOldFileHasTheFormOfOlderVersions) {
  run([] {
    const auto bytes = qel_TeaEncryptWithCommonCryptKey(kFileOfAnOlderVersion);
    ASSERT_TRUE(platform::files::replace(QelMigrationManager::oldDataPath(), bytes.value()));
    QelMigrationManager::migrateOldDataToResourceManager();
    EXPECT_FALSE(hasOldFile());
    EXPECT_EQ(store().getUserLoginResource(Type::Authex, "1"),
              QelLoginDictionary({{1, 1}, {29, QByteArray("b2")}, {30, QByteArray("key")}}));
    EXPECT_EQ(store().getUserLoginResource(Type::Authex, "2"), QelLoginDictionary({{1, 0}}));

    QelMigrationManager::reverseMigrate();
    const QByteArray sealed = platform::files::read(QelMigrationManager::oldDataPath()).value();
    const QByteArray back = qel_TeaDecryptWithCommonCryptKey(sealed).value();
    EXPECT_TRUE(back.startsWith("bplist"));
    EXPECT_EQ(platform::Archive::read<>(back).toMap()["authexResInfos"],
              platform::Archive::read<>(kFileOfAnOlderVersion).toMap()["authexResInfos"]);
  });
}

TEST_F(LoginStore, NeitherSideOfAMigrationIsGivenUpBeforeTheOtherIsWritten) {
  run([] { writeOldFile({{"authexResInfos", QVariantMap{{"1", numbered({})}}}}); });
  whileTheKeychainIsUnreadable([] { EXPECT_TRUE(hasOldFile()); });
  restart();
  run([] {
    ASSERT_TRUE(platform::files::createFolder(QelMigrationManager::oldDataPath() + "/in the way"));
    QelMigrationManager::reverseMigrate();
    EXPECT_EQ(store().getUserLoginResource(Type::Authex).size(), 1);
  });
}

TEST_F(LoginStore, AnEncryptedFileOpensOnlyOnItsOwnDevice) {
  run([] {
    ASSERT_TRUE(QelKeychainUserPass::saveByFile("item", "a secret text", true));
    EXPECT_EQ(QelKeychainUserPass::loadByFile("item", true), "a secret text");
    EXPECT_FALSE(QelKeychainUserPass::loadByFile("item", false).isValid());
    ASSERT_TRUE(QelKeychainUserPass::save("GRUDID", "another device"));
    EXPECT_FALSE(QelKeychainUserPass::loadByFile("item", true).isValid());
  });
}

}  // namespace
}  // namespace qel::testing
