#include <gmock/gmock.h>

#include <QDateTime>

#include "sdk/link/facade/tests/LoginPhone.h"

namespace qel::testing {
namespace {

class PlatformLogin : public ::testing::Test, protected LoginPhone {
 protected:
  void use(QelLoginType type) {
    run([&] { sdk().setLoginType(type); });
  }
};

TEST_F(PlatformLogin, SpeaksInTheApplicationsValues) {
  use(QelLoginType::Gabblo);
  std::string code;
  home.run([&] { code = home.authorise(); });
  const auto login = beginLogin({{loginKey(Key::OAuthCode), QString::fromStdString(code)},
                                 {loginKey(Key::ForceVerifyPwd), true},
                                 {loginKey(Key::Account), "北京"},
                                 {loginKey(Key::SigBitmap), QDateTime::fromMSecsSinceEpoch(1900)}});
  ASSERT_EQ(next(login), "in");
  EXPECT_EQ(login->info[loginKey(Key::Uid)], QVariant(user));
  EXPECT_EQ(login->info[loginKey(Key::Account)], QVariant("北京"));
  EXPECT_EQ(login->info[loginKey(Key::IsRegister)].typeId(), QMetaType::LongLong);
  EXPECT_EQ(login->info[loginKey(Key::B2)].typeId(), QMetaType::QByteArray);
  EXPECT_EQ(info(Key::ForceVerifyPwd), QVariant("1"));
  EXPECT_EQ(info(Key::SigBitmap), QVariant("1"));
  EXPECT_FALSE(info(Key::A2).isValid());

  const QString text = redactedText(login->info);
  EXPECT_TRUE(text.contains(user));
  EXPECT_FALSE(text.contains(info(Key::AccessToken).toString()));
}

TEST_F(PlatformLogin, OnlyTheLastDelegateHearsOfResults) {
  use(QelLoginType::Gabblo);
  const auto first = beginLogin({{loginKey(Key::OAuthCode), "wrong"}});
  const auto second = std::make_shared<LoginEvents>();
  run([&] { sdk().loginManager()->setLoginResultDelegate(second); });
  EXPECT_THAT(next(second), ::testing::StartsWith("failed"));
  EXPECT_TRUE(first->events.empty());
  EXPECT_EQ(second->error["qelcode"], 1903);
  EXPECT_EQ(second->info[loginKey(Key::OAuthCode)].typeId(), QMetaType::QByteArray);
}

TEST_F(PlatformLogin, AFailedBindingIsNeverReportedAsSuccess) {
  use(QelLoginType::WID);
  ASSERT_EQ(next(beginLogin({})), "in");
  for (const bool online : {true, false}) {
    setOnline(online);
    for (const auto change : {&QelSDK::bind, &QelSDK::unbind}) {
      std::optional<platform::Error> error;
      run([&] { (sdk().*change)("7", [&](const platform::Error& end) { error = end; }); });
      ASSERT_TRUE(machine.runUntil([&] { return error.has_value(); }, 2min));
      EXPECT_EQ(static_cast<bool>(*error), !online);
    }
  }
}

}  // namespace
}  // namespace qel::testing
