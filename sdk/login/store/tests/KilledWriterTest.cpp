#include <sys/time.h>

#include <csignal>

#include "sdk/login/store/tests/StoreFixture.h"

namespace {

constexpr uint32_t kWritersUin = 10001;
constexpr const char* kPhoneVariable = "ZELVAR_KILLED_PHONE";

/// A simulation only kills between blocks. Here a real process dies in the middle of its writes.
class KilledWriterDeathTest : public StoreFixture {
 protected:
  static void storeLogin() {
    info().tickets.change(kWritersUin,
                          [](auto& user) { user.userSigList.setMemSig(ticket("TGT", 7)); });
    info().tickets.writeSigDataTofile();
    info().savePwdSig(kWritersUin, ticket("TGTGT", 7), "no picture");
    info().savePwdSig(kWritersUin + 1, ticket("TGTGT", 7), {});
    info().config.clearPwdSigUser(kWritersUin + 1);
    info().keys.setKsidToKeyChain(QByteArray::number(qulonglong{base::random().next()}));
  }

  [[noreturn]] void writeUntilKilled(long microseconds) {
    std::filesystem::remove_all(folder.path());
    platform::setRootFolder(qEnvironmentVariable(kPhoneVariable));
    info();
    const itimerval once{.it_interval = {}, .it_value = {.tv_sec = 0, .tv_usec = microseconds}};
    setitimer(ITIMER_REAL, &once, nullptr);
    for (;;) storeLogin();
  }
};

TEST_F(KilledWriterDeathTest, TicketsAndGuidSurvive) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  // The child runs this test anew, up to its statement, and must keep the parent's phone.
  if (!qEnvironmentVariableIsSet(kPhoneVariable)) qputenv(kPhoneVariable, root().toUtf8());
  QByteArray guid;
  afterRestart([&] {
    storeLogin();
    guid = info().guid();
  });
  for (long round = 1; round <= 10; ++round) {
    EXPECT_EXIT(writeUntilKilled(round * 347), ::testing::KilledBySignal(SIGALRM), "");
    afterRestart([&] {
      EXPECT_EQ(info().deviceGuid.flags().cGUIDSrc, DeviceGuid::config);
      EXPECT_EQ(info().guid(), guid);
      EXPECT_TRUE(info().tickets.sigByAppid(kWritersUin, 7, "TGT"));
      EXPECT_TRUE(info().decodeUserPwdSigData(info().config.pwdSigUser(kWritersUin), kWritersUin));
    });
  }
  qunsetenv(kPhoneVariable);
}

}  // namespace
