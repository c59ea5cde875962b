#include "platform/keys/Keychain.h"

#include <gtest/gtest.h>

#include "base/Files.h"
#include "base/testing/TempFolder.h"

namespace platform {
namespace {

using State = Keychain::State;

class KeychainTest : public ::testing::Test {
 protected:
  base::testing::TempFolder folder_;
  Keychain keychain_{folder_.path()};
};

TEST_F(KeychainTest, KeepsItemsEncryptedForTheNextRun) {
  EXPECT_EQ(keychain_.load("ticket").state, State::missing);
  EXPECT_TRUE(keychain_.replace("ticket", "old"));
  EXPECT_TRUE(keychain_.replace("ticket", QByteArray("secret\0bytes", 12)));
  EXPECT_TRUE(keychain_.replace("empty", ""));
  EXPECT_TRUE(keychain_.replace("gone", "x"));
  EXPECT_TRUE(keychain_.remove("gone"));
  EXPECT_TRUE(keychain_.remove("gone"));

  const Keychain next(folder_.path());
  EXPECT_EQ(next.load("ticket").bytes, QByteArray("secret\0bytes", 12));
  EXPECT_EQ(next.load("empty").state, State::found);
  EXPECT_EQ(next.load("gone").state, State::missing);
  EXPECT_EQ(base::readFile(folder_ / "keychain")->find("secret"), std::string::npos);
  using std::filesystem::perms;
  EXPECT_EQ(std::filesystem::status(folder_ / "keychain.key").permissions(),
            perms::owner_read | perms::owner_write);
}

TEST_F(KeychainTest, TakesInWhatAnotherProgramWrote) {
  EXPECT_TRUE(keychain_.replace("mine", "1"));
  EXPECT_TRUE(Keychain(folder_.path()).replace("theirs", "2"));
  EXPECT_TRUE(keychain_.replace("mine", "3"));
  EXPECT_EQ(Keychain(folder_.path()).load("theirs").bytes, "2");
  EXPECT_EQ(keychain_.load("theirs").bytes, "2");

  std::filesystem::remove(folder_ / "keychain");
  EXPECT_TRUE(keychain_.replace("more", "4"));
  EXPECT_EQ(Keychain(folder_.path()).load("mine").bytes, "3") << "brought back from memory";

  for (const char* const name : {"keychain", "keychain.copy"}) {
    std::filesystem::remove(folder_ / name);
  }
  EXPECT_TRUE(keychain_.replace("more", "4")) << "which is nothing new, but has to be stored";
  EXPECT_EQ(Keychain(folder_.path()).load("mine").bytes, "3");
}

TEST_F(KeychainTest, DamageToOneFileCostsNothing) {
  const std::map<const char*, std::function<void(const std::filesystem::path&)>> damages = {
      {"one byte",
       [](const auto& file) {
         std::string bytes = *base::readFile(file);
         bytes[bytes.size() / 2] ^= 1;
         ASSERT_TRUE(base::replaceFile(file, bytes));
       }},
      {"cut off", [](const auto& file) { std::filesystem::resize_file(file, 20); }},
      {"gone", [](const auto& file) { std::filesystem::remove(file); }},
  };
  ASSERT_TRUE(keychain_.replace("ticket", "secret"));
  for (const auto& [kind, damage] : damages) {
    for (const char* const name : {"keychain", "keychain.copy", "keychain.key", "keychain.key.copy",
                                   "keychain", "keychain.key"}) {
      SCOPED_TRACE(std::string(name) + " " + kind);
      damage(folder_ / name);
      Keychain next(folder_.path());
      EXPECT_EQ(next.load("ticket").bytes, "secret");
      EXPECT_TRUE(next.replace("ticket", "secret"));  // makes both whole again
    }
  }
}

TEST_F(KeychainTest, NeverTakesUnreadableForEmptyNorWritesOverIt) {
  ASSERT_TRUE(keychain_.replace("ticket", "secret"));
  for (const char* const copy : {"keychain.copy", "keychain.key.copy"}) {
    std::filesystem::remove(folder_ / copy);
  }
  const std::string good = *base::readFile(folder_ / "keychain");
  const std::string key = *base::readFile(folder_ / "keychain.key");
  const auto expectUnreadable = [&](const char* what) {
    Keychain next(folder_.path());
    EXPECT_EQ(next.load("ticket").state, State::unreadable) << what;
    EXPECT_FALSE(next.replace("ticket", "new")) << what;
    EXPECT_FALSE(next.remove("ticket")) << what;
  };
  EXPECT_TRUE(base::replaceFile(folder_ / "keychain", good.substr(0, good.size() - 1)));
  expectUnreadable("cut off");
  EXPECT_TRUE(base::replaceFile(folder_ / "keychain", good));
  std::filesystem::remove(folder_ / "keychain.key");
  expectUnreadable("without its key");
  std::filesystem::create_directory(folder_ / "keychain.key");
  expectUnreadable("with a key that cannot be read");

  std::filesystem::remove(folder_ / "keychain.key");
  EXPECT_TRUE(base::replaceFile(folder_ / "keychain.key", key));
  Keychain next(folder_.path());
  EXPECT_EQ(next.load("ticket").bytes, "secret") << "readable again, nothing lost";
  EXPECT_FALSE(next.startOver()) << "only for an unreadable one";

  EXPECT_TRUE(base::replaceFile(folder_ / "keychain", "damaged"));
  Keychain last(folder_.path());
  EXPECT_TRUE(last.startOver());
  EXPECT_TRUE(last.replace("ticket", "new"));
  EXPECT_EQ(base::readFile(folder_ / "keychain.unreadable"), "damaged");
}

}  // namespace
}  // namespace platform
