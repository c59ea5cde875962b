#include "sdk/login/store/tickets/TicketStore.h"

#include <QFile>

#include "base/testing/ResourceLimit.h"
#include "platform/foundation/Pasteboard.h"
#include "platform/foundation/files/Files.h"
#include "sdk/login/store/SharedAccountList.h"
#include "sdk/login/store/tests/StoreFixture.h"
#include "sdk/login/store/tickets/CodedTicket.h"
#include "sdk/login/wire/Primitives.h"

namespace {

namespace files = platform::files;

constexpr uint32_t kUin = 10001;

class TicketStoreTest : public StoreFixture {
 protected:
  void storeOneTicket() {
    afterRestart([] {
      info().tickets.change(kUin, [](auto& user) { user.userSigList.setMemSig(ticket("TGT", 7)); });
      ASSERT_TRUE(info().tickets.writeSigDataTofile());
    });
  }
  static bool hasTheTicket() { return info().tickets.sigByAppid(kUin, 7, "TGT").has_value(); }
  /// A folder in the place of a file makes every replacement of it fail.
  void blockFile(const QString& name) {
    files::remove(confPath(name));
    files::createFolder(confPath(name) + "/in-the-way");
  }
};

TEST_F(TicketStoreTest, EveryKindOfEntryIsThereAfterARestart) {
  afterRestart([] {
    info().tickets.change(kUin, [](MemUserAppidSig& user) {
      user.userInfo.sNickName = "小林";
      user.userSigList.setMemSig(ticket("TGT", 7));
      user.userSigList.setMemPriority(3, 500, 7);
      user.userSigList.setSig(ticket("a.example", 7), kSKeyEntry);
      user.userSigList.setOpenSig_v2(ticket("OPENKEY", 9));
    });
    ASSERT_TRUE(info().tickets.writeSigDataTofile());
  });
  afterRestart([&] {
    const auto user = info().tickets.user(kUin);
    ASSERT_TRUE(user);
    EXPECT_EQ(user->userInfo.sNickName, "小林");
    EXPECT_EQ(user->sigByAppid(7, "TGT")->sig, "the ticket TGT");
    EXPECT_EQ(user->sigByAppid(7, "TGT")->sigKey, "0123456789abcdef");
    EXPECT_FALSE(user->hasExpireByAppid(7, 0));
    EXPECT_TRUE(user->userSigList.sigByDomain("a.example", kSKeyEntry));
    EXPECT_EQ(user->userSigList.openSigByAppid_v2(9).size(), 1);
    EXPECT_FALSE(files::read(confPath("authex_login_sig_file"))->contains("the ticket"));
  });
}

TEST_F(TicketStoreTest, AFileThatCannotBeReadAtTheStartIsNotOverwritten) {
  storeOneTicket();
  run([] { ASSERT_FALSE(info().savePwdSig(kUin, ticket("TGTGT", 7), "sig").isNull()); });

  for (const char* const name : {"authex_login_sig_file", "authex_config_file", "Ksid"}) {
    SCOPED_TRACE(name);
    const QString aside = root() + "/aside";
    ASSERT_TRUE(files::move(confPath(name), aside));
    blockFile(name);
    afterRestart([&] {
      info();
      ASSERT_TRUE(files::remove(confPath(name)) && files::move(aside, confPath(name)));
      // The login of another account.
      info().tickets.change(kUin + 1, [](auto&) {});
      info().tickets.writeSigDataTofile();
      info().savePwdSig(kUin + 1, ticket("TGTGT", 7), "sig");
    });
    afterRestart([] {
      EXPECT_TRUE(hasTheTicket());
      EXPECT_TRUE(info().decodeUserPwdSigData(info().config.pwdSigUser(kUin), kUin));
    });
  }
}

TEST_F(TicketStoreTest, TheCopyForExtensionsIsPrivateAndFollowsTheTickets) {
  storeOneTicket();
  run([&] {
    const QString copy = root() + "/groups/group.zv";
    info().tickets.writeExtensionShareSig();
    EXPECT_FALSE(files::exists(root() + "/groups"));

    info().tickets.setExtensionShareGroupsId("group.zv");
    info().tickets.writeExtensionShareSig();
    EXPECT_TRUE(files::read(copy)->contains("the ticket TGT"));
    EXPECT_FALSE(QFile::permissions(copy) & (QFile::ReadGroup | QFile::ReadOther));

    info().tickets.removeUser(kUin);
    info().tickets.writeExtensionShareSig();
    EXPECT_FALSE(files::read(copy)->contains("the ticket TGT"));
  });
}

TEST_F(TicketStoreTest, FilesOfEarlierVersionsAreStillRead) {
  const QByteArray keychainKey = "key in keychain!";
  for (const QByteArray& oldKey : {QByteArray("q!Tr9#mZ=eK,uP4d"), keychainKey, QByteArray()}) {
    storeOneTicket();
    run([&] {
      const QString path = confPath("authex_login_sig_file");
      const QByteArray plain = *info().keys.tryDecrypt(*files::read(path));
      files::replace(path, oldKey.isNull() ? plain : AuthexUlvoEncrypt(plain, oldKey));
      files::remove(confPath("Ksid"));
      SingleItemWrapper("Ksid").setObject(keychainKey, kSecAttrAccount);
    });
    afterRestart([&] {
      EXPECT_TRUE(hasTheTicket()) << oldKey.data();
      EXPECT_EQ(info().keys.tgtgtKeyFromKeyChain(), keychainKey);
    });
  }
}

TEST_F(TicketStoreTest, TheKeyIsFoundInTheDocumentsAndOutlivesAResetOfTheKsid) {
  storeOneTicket();
  run([&] {
    info().keys.setKsidToKeyChain("ksid");
    info().keys.resetKeyChain();
    files::move(confPath("Ksid"), platform::documentsFolder() + "/Ksid");
  });
  afterRestart([] {
    EXPECT_TRUE(hasTheTicket());
    EXPECT_TRUE(info().keys.ksidFromKeyChain().isEmpty());
    EXPECT_FALSE(files::exists(platform::documentsFolder() + "/Ksid"));
  });
}

TEST_F(TicketStoreTest, NothingIsEncryptedWithAKeyThatIsNotOnTheDisk) {
  afterRestart([&] {
    std::optional<base::testing::ResourceLimit> fullDisk(std::in_place, RLIMIT_FSIZE, 0);
    info();
    fullDisk.reset();
    blockFile("Ksid");
    EXPECT_FALSE(info().tickets.writeSigDataTofile());
    EXPECT_TRUE(info().savePwdSig(kUin, ticket("TGTGT", 7), {}).isNull());
    files::remove(confPath("Ksid"));
    EXPECT_FALSE(info().savePwdSig(kUin, ticket("TGTGT", 7), {}).isNull());
  });
  afterRestart(
      [] { EXPECT_TRUE(info().decodeUserPwdSigData(info().config.pwdSigUser(kUin), kUin)); });
}

TEST_F(TicketStoreTest, APasswordTicketThatCannotBeWrittenLeavesTheOldOne) {
  afterRestart([&] {
    const QByteArray old = info().savePwdSig(kUin, ticket("TGTGT", 7), "no picture");
    blockFile("authex_config_file");
    EXPECT_TRUE(info().savePwdSig(kUin, ticket("TGTGT", 8), {}).isNull());
    EXPECT_EQ(info().config.pwdSigUser(kUin), old);
    EXPECT_EQ(info().config.noPicSigUser(kUin), "no picture");
    EXPECT_FALSE(info().decodeUserPwdSigData(old, kUin + 1)) << "of another account";
  });
}

TEST_F(TicketStoreTest, ACodedTicketHasItsLayoutAndItsLimit) {
  CodedTicket coded{0x01020304, ticket("TGT", 16)};
  coded.sig.sigKey = "K";
  coded.sig.sig = "ab";
  const QByteArray bytes = QByteArray::fromHex("01020304 00000010 0003544754 00014b 00026162");
  EXPECT_EQ(coded.encode(), bytes);
  EXPECT_EQ(CodedTicket::decode(bytes)->sig.sig, "ab");
  for (qsizetype size = 0; size < bytes.size(); ++size) {
    EXPECT_FALSE(CodedTicket::decode(bytes.left(size))) << size;
  }
  coded.sig.sig = QByteArray(10'212, 'x');
  EXPECT_TRUE(coded.encode());
  coded.sig.sig += 'x';
  EXPECT_FALSE(coded.encode());
}

TEST_F(TicketStoreTest, TicketsExpireAtTheEndOfTheShorterLifetime) {
  MemUserAppidSig user;
  afterRestart([&] {
    user.userSigList.setMemSig(ticket("TGT", 7));
    user.userSigList.setMemPriority(1, 500, 7);
  });
  machine.runFor(base::Millis(200'000));
  run([&] {
    EXPECT_FALSE(user.hasExpireByAppid(7, 0));
    EXPECT_FALSE(user.hasExpireByAppid(7, 201));
    EXPECT_TRUE(user.hasExpireByAppid(7, 200));
    EXPECT_TRUE(user.hasExpireByAppid(8, 0));
    EXPECT_TRUE(user.hasExpireBySigType(200, 7));
    EXPECT_FALSE(user.hasExpireBySigType(0xFFFFFFFF, 7)) << "the sum must not wrap";
  });
}

TEST_F(TicketStoreTest, TheTopAppidIsOneThatHasATgt) {
  afterRestart([] {
    MemAppidSigManager sigs;
    sigs.setSig(ticket("SKEY", 50), kSKeyEntry);
    EXPECT_EQ(sigs.topPriorityAppid(), 0u);
    sigs.setMemSig(ticket("ST", 100));
    for (const auto& [appid, priority] : {std::pair(200u, 5u), std::pair(300u, 2u)}) {
      sigs.setMemSig(ticket("TGT", appid));
      sigs.setMemPriority(priority, 500, appid);
    }
    EXPECT_EQ(sigs.topPriorityAppid(), 300u);
  });
}

TEST_F(TicketStoreTest, TheGuidOutlivesTheAppAndAChangeOfTheDevice) {
  QByteArray first;
  afterRestart([&] {
    first = info().guid();
    EXPECT_EQ(first.size(), 16);
    EXPECT_EQ(info().deviceGuid.flags().cIsNew, 1);
    EXPECT_EQ(info().deviceGuid.flags().cGUIDSrc, DeviceGuid::vendor);
    files::remove(root() + "/device-id");
  });
  afterRestart([&] {
    EXPECT_EQ(info().guid(), first);
    EXPECT_EQ(info().deviceGuid.flags().cGUIDSrc, DeviceGuid::config);
    EXPECT_EQ(info().deviceGuid.flags().cIsDiff, 1);
    EXPECT_EQ(info().deviceGuid.flags().cDevChgFlag, 8);
    files::remove(root() + "/home");
  });
  afterRestart([&] {
    EXPECT_EQ(info().guid(), first);
    EXPECT_EQ(info().deviceGuid.flags().cGUIDSrc, DeviceGuid::pasteboard);
  });
}

TEST_F(TicketStoreTest, RepairingTheGuidKeepsTheAccounts) {
  afterRestart([] {
    info().config.setNameToConfig("ann@example.org", kUin);
    info().config.setConfigObject(QByteArray("short"), "GUID");
    platform::Pasteboard("com.marvane.authex.guidlist")
        .setData("com.marvane.authex.guidlist.data", "odd");
  });
  afterRestart([] {
    EXPECT_EQ(info().guid().size(), 16);
    EXPECT_EQ(info().cReadFailFlag, ReadFailure::guidInConfig | ReadFailure::guidList);
  });
  afterRestart([] { EXPECT_EQ(info().config.uinOfAccount(" ann@example.org "), kUin); });
}

TEST_F(TicketStoreTest, AccountsAreNamesOrNumbers) {
  for (const char* number : {"1", " 10001 ", "3999999999"}) {
    EXPECT_FALSE(isPlatNameAccount(number)) << number;
  }
  for (const char* name : {"4000000000", "13800138000", "123a", "+12345", ""}) {
    EXPECT_TRUE(isPlatNameAccount(name)) << name;
  }
  EXPECT_EQ(PhoneNoConvert("86-138"), "138");
  EXPECT_EQ(PhoneNoConvert("1-555-01"), "001555-01");
  EXPECT_EQ(PhoneNoConvert("138"), "138");
}

TEST_F(TicketStoreTest, TheSharedListHoldsEachAccountOnce) {
  afterRestart([] {
    const SharedAccountList list(info().guid(), info().keys);
    EXPECT_FALSE(list.remove(kUin)) << "there is no list";
    AuthexUserInfo user;
    user.sFaceUrl = "http://a/b.png";
    for (const auto& [uin, nick] : {std::pair(kUin, "old"), {kUin + 1, "Bo"}, {kUin, "小林"}}) {
      user.dwUserUin = uin;
      user.sNickName = nick;
      ASSERT_TRUE(list.insert(user));
    }
    ASSERT_TRUE(list.remove(kUin + 1));

    const auto read = list.read();
    ASSERT_EQ(read->size(), 1);
    EXPECT_EQ(read->front().sNickName, "小林");
    EXPECT_EQ(read->front().dwUserUin, 0u);
    EXPECT_EQ(info().keys.tryDecrypt(read->front().quickLoginData),
              QByteArray::fromHex("11270000"));
    EXPECT_FALSE(SharedAccountList("another guid ...", info().keys).read());

    platform::Pasteboard("com.marvane.authex.acclist")
        .setData("com.marvane.authex.acclist.data",
                 AuthexUlvoEncrypt(QByteArray::fromHex("0002 0000 0000 0000"), info().guid()));
    EXPECT_FALSE(list.read()) << "it promises more than it holds";
  });
}

}  // namespace
