#include <QDirIterator>

#include "base/Inflate.h"
#include "platform/foundation/files/Files.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/login/facade/tests/LoginPhone.h"
#include "sdk/login/store/log/ErrorLogReport.h"

namespace {

using service::LoginFault;

class LoginTest : public LoginFixture {
 protected:
  std::string typePicture(const QString& letters) {
    return phone.ask([&] { return phone.sdk->checkPictureAndLogin_v2(letters, {}); });
  }
  std::string typeSms(const QString& code) {
    return phone.ask([&] { return phone.sdk->checkSmsCodeAndLogin_v2(code, 0, {}); });
  }
  bool needsPassword() {
    return phone.get([&] { return phone.sdk->isNeedLoginWithPasswd_v2(kAccount, kAppid); });
  }
  /// Of the exchanges of the last login.
  QStringList recorded(const QString& key) const {
    QStringList values;
    for (const QVariant& entry : host->records.back()["log"].toList()) {
      values << entry.toMap()[key].toString();
    }
    return values;
  }
  QByteArrayList reports(const QString& kind) {
    world.machine.runFor(5s);
    const QDir folder(QString::fromStdString(world.server().reportFolder()));
    QByteArrayList contents;
    for (const QString& name : folder.entryList({"*." + kind})) {
      contents << *platform::files::read(folder.filePath(name));
    }
    return contents;
  }
};

TEST_F(LoginTest, APasswordGivesTicketsThatServeAfterARestart) {
  EXPECT_TRUE(needsPassword());
  ASSERT_EQ(phone.logIn(kPassword, " " + kAccount + " ", SigType::sKey), "success");
  EXPECT_EQ(host->user.dwUserUin, kUin);
  EXPECT_EQ(host->user.sNickName, "小林");
  ASSERT_EQ(host->sigs.size(), 3);
  const MemSig tgt = host->sigs[0];
  EXPECT_EQ(tgt.sigName, "TGT");
  EXPECT_EQ(tgt.sigKey.size(), 16);

  phone.restart();
  EXPECT_FALSE(needsPassword());
  EXPECT_EQ(phone.ticket(SigType::tgt).sig, tgt.sig);
  EXPECT_EQ(phone.get([&] { return phone.sdk->lastLoginUser(); }), kAccount);
  EXPECT_EQ(phone.logIn(QVariant()), "success");
  EXPECT_EQ(phone.exchange(), "success");
  EXPECT_NE(phone.ticket(SigType::tgt).sig, tgt.sig);
}

TEST_F(LoginTest, WrongPasswordsBringPictureChallengeAndTheLocksSms) {
  world.changeAccount([](auto& account) { account.isLocked = true; });
  for (int wrong = 0; wrong < 3; ++wrong) ASSERT_EQ(phone.logIn("guess"), "failed 16");
  EXPECT_EQ(host->error.sErrorMsg, "帐号或密码错误，请重新输入。");
  EXPECT_EQ(host->error.sErrorUserAccount, kAccount);
  EXPECT_EQ(phone.sdk->dwFailedCount(), 3u);
  EXPECT_EQ(phone.sdk->serverReplyErrorActionType(), 1);
  world.changeAccount([](auto& account) { account.wrongPasswords = 6; });

  ASSERT_EQ(phone.logIn(), "picture");
  const QByteArray first = host->picture;
  EXPECT_TRUE(first.startsWith("\x89PNG"));
  EXPECT_EQ(phone.ask([&] { return phone.sdk->refreshPictureData_v2({}); }), "picture");
  EXPECT_NE(host->picture, first);
  EXPECT_EQ(typePicture("????"), "picture");
  ASSERT_EQ(typePicture(world.server().lastPictureLetters()), "sms");
  EXPECT_EQ(typeSms("no code"), "wrong sms");
  EXPECT_EQ(phone.ask([&] { return phone.sdk->refreshSmsCode_v2(0, 0, {}); }), "sms");
  ASSERT_EQ(typeSms(world.server().lastSmsCode(kPhoneNo)), "success");
  EXPECT_EQ(recorded("sub").join(' '), "0x9 0x3 0x2 0x2 0x6 0x7 0x8 0x7");
  EXPECT_EQ(phone.sdk->dwFailedCount(), 0u);

  phone.restart();
  EXPECT_EQ(phone.logIn(), "success") << "the lock knows the device now";
}

TEST_F(LoginTest, ANameIsLookedUpOnceAndForgottenAfterARefusal) {
  ASSERT_EQ(phone.logIn(kPassword, kName), "success");
  EXPECT_EQ(recorded("sub").join(' '), "0x4 0x9");
  EXPECT_EQ(phone.get([&] { return phone.sdk->getMemUserSig_v2(kName, kAppid, 0xC0).size(); }), 2);
  ASSERT_EQ(phone.logIn("guess", kName), "failed 16");
  EXPECT_EQ(recorded("sub").join(' '), "0x9");
  ASSERT_EQ(phone.logIn(kPassword, kName), "success");
  EXPECT_EQ(recorded("sub").join(' '), "0x4 0x9");

  EXPECT_EQ(phone.logIn(kPassword, "nobody@example.org"), "failed 16");
  world.home.loginFaults().add({LoginFault::code, 0});
  EXPECT_EQ(phone.logIn(kPassword, "empty@example.org"), "failed 16") << "a success without number";
  EXPECT_EQ(host->records.back()["rst1"], "16");
}

TEST_F(LoginTest, ANameLogsInWithASaltInPlaceOfItsNumber) {
  TlvList salt;
  salt.addBytes(0x183, Fields::write(uint64_t{kUin}));
  world.home.loginFaults().add({LoginFault::code, 0, Fields::write(salt)});
  ASSERT_EQ(phone.logIn(kPassword, kName), "success");
  EXPECT_EQ(host->user.dwUserUin, kUin);

  phone.restart();
  EXPECT_EQ(phone.logIn(QVariant(), kName), "success");
}

TEST_F(LoginTest, AFixedServerTakesThePlaceOfTheLists) {
  const QString usual = QString::fromStdString(phone.settings.text("login.tcp.addresses"));
  const QString address = usual.section(',', 0, 0);
  for (const char* const list : {"tcp.addresses", "tcp.names", "http.addresses", "http.names"}) {
    phone.settings.setText(std::string("login.") + list, "");
  }
  phone.restart();
  ASSERT_NE(phone.logIn(), "success");
  phone.run([&] {
    phone.sdk->setRemortServer(address.section(':', 0, 0), address.section(':', 1).toUShort());
  });
  EXPECT_EQ(phone.logIn(), "success");
}

TEST_F(LoginTest, AWebPageCanTakeThePlaceOfThePicture) {
  TlvList demand;
  demand.addBytes(0x104, "a context that has lapsed");
  demand.addBytes(0x192, "https://verify.test/");
  world.home.loginFaults().add({LoginFault::code, 2, Fields::write(demand)});
  ASSERT_EQ(phone.logIn(), "page https://verify.test/");
  EXPECT_EQ(phone.ask([&] { return phone.sdk->checkWebVerifyAndLogin_v2("ticket", {}); }),
            "failed 16");
  EXPECT_EQ(recorded("sub").join(' '), "0x9 0x2");

  world.changeAccount([](auto& account) { account.wrongPasswords = 3; });
  ASSERT_EQ(phone.logIn(), "picture");
  EXPECT_EQ(typePicture(world.server().lastPictureLetters()), "success");
}

TEST_F(LoginTest, APictureCanFollowAWebPage) {
  world.changeAccount([](auto& account) { account.wrongPasswords = 3; });
  ASSERT_EQ(phone.logIn(), "picture");
  TlvList demand;
  demand.addBytes(0x192, "https://verify.test/");
  world.home.loginFaults().add({LoginFault::code, 2, Fields::write(demand)});
  ASSERT_EQ(typePicture("????"), "page https://verify.test/");
  ASSERT_EQ(phone.ask([&] { return phone.sdk->checkWebVerifyAndLogin_v2("ticket", {}); }),
            "picture");
  EXPECT_EQ(typePicture(world.server().lastPictureLetters()), "success");
}

TEST_F(LoginTest, AnSmsLogsInWithoutAPassword) {
  const auto submit = [&](const QString& code) {
    return phone.ask([&] { return phone.sdk->checkSmsVerifyLoginCode_v2(code, {}); });
  };
  const auto finish = [&] {
    return phone.sdk->getUserSigAndBasicInfoBySmsVerifyLoginReg_v2(kPhoneNo, kAppid, 0, {}, {});
  };
  const auto begin = [&](const QString& number) {
    return phone.ask(
        [&] { return phone.sdk->checkSmsVerifyLoginAccount_v2(number, kAppid, host); });
  };
  EXPECT_EQ(phone.ask(finish), "refused 6");
  EXPECT_EQ(begin("13000000000"), "sms login failed 16");
  ASSERT_EQ(begin(kPhoneNo), "login sms");
  EXPECT_EQ(submit("no code"), "wrong login sms");
  EXPECT_EQ(phone.ask([&] { return phone.sdk->refreshSmsVerifyLoginCode_v2({}); }), "login sms");
  ASSERT_EQ(submit(world.server().lastSmsCode(kPhoneNo)), "sms accepted");
  EXPECT_EQ(phone.ask(finish), "success");
  EXPECT_FALSE(needsPassword());
}

TEST_F(LoginTest, EveryStoredCredentialGivesTicketsForAnotherApplication) {
  EXPECT_EQ(phone.exchange(2002), "refused 16");
  ASSERT_EQ(phone.logIn(kPassword, kAccount, SigType::d2), "success");
  EXPECT_EQ(phone.exchange(2002), "success");
  EXPECT_EQ(recorded("sub").join(' '), "0xf");
  phone.run([&] { phone.sdk->clearPasswordSig_v2(kAccount); });
  EXPECT_EQ(phone.exchange(2003), "success");
  EXPECT_EQ(recorded("sub").join(' '), "0xa");

  const MemSig tgt = phone.ticket(SigType::tgt), d2 = phone.ticket(SigType::d2);
  EXPECT_EQ(phone.ask([&] {
    return phone.sdk->getUserSigAndBasicInfoByNQF_v2(tgt, d2, kAccount, 2004, 0, {}, host);
  }),
            "success");
  const auto jump = [&](const QByteArray& buffer) {
    return phone.ask([&] {
      return phone.sdk->getUserSigAndBasicInfoByJump_v2(buffer, kAccount, 2005, 0, {}, host);
    });
  };
  EXPECT_EQ(jump("no buffer at all"), "refused 5");
  EXPECT_EQ(jump(phone.get([&] { return phone.sdk->getJumpLoginBuff_v2(kAccount, kAppid); })),
            "success");
  for (const uint32_t appid : {kAppid, 2002u, 2003u, 2004u, 2005u}) {
    EXPECT_FALSE(phone.ticket(SigType::st, appid).sig.isEmpty()) << appid;
  }
}

TEST_F(LoginTest, TicketsForOtherAppidsDomainsAndTheOpenPlatformAreFiledApart) {
  const AuthexSdk_v2::Appids twelve{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
  ASSERT_EQ(phone.ask([&] {
    EXPECT_TRUE(phone.sdk->addDomain(kAccount, {"a.example"}, true, true, true));
    return phone.sdk->getUserSigAndBasicInfoByLogin_v2(kAccount, kAppid, SigType::sKey, twelve,
                                                       kPassword, AuthexLoginFlag::text, host);
  }),
            "success");
  ASSERT_EQ(phone.ask([&] { return phone.sdk->getOpenSig_v2(kAccount, 0, 77, 0x80C000, host); }),
            "success");
  ASSERT_EQ(phone.exchange(), "success");
  EXPECT_EQ(host->records.back()["subapp"], "0x1") << "the open appid must not stay";

  phone.restart();
  phone.run([&] {
    AuthexSdk_v2& sdk = *phone.sdk;
    EXPECT_EQ(sdk.getMemUserSig_v2(kAccount, kAppid, SigType::st, twelve).size(), 1 + 10);
    EXPECT_EQ(sdk.getMemOpenSig_v2(kAccount, {77}).size(), 3);
    const auto keys = sdk.getMemSKeySig_v2(kAccount, {"b.example", "a.example"});
    ASSERT_EQ(keys.size(), 2);
    EXPECT_EQ(keys[0].sigName, "SUPER_SKEY");
    EXPECT_TRUE(sdk.checkLocalSKeyValid(keys[1]));

    sdk.clearPT4Token(kAccount, kAppid);
    EXPECT_TRUE(sdk.addDomain(kAccount, {"a.example"}, true, true, true));
    EXPECT_EQ(AuthexPlatformInfo::shared()->domains.domainDict()["a.example"],
              WebDomains::pt4Token);
  });
}

TEST_F(LoginTest, ExpiredTicketsNeedTheRememberedPasswordOrTheUser) {
  ASSERT_EQ(phone.logIn(), "success");
  world.machine.runFor(31 * 24h);
  EXPECT_FALSE(
      phone.get([&] { return phone.sdk->checkLocalSigValid_v2(kAccount, kAppid, SigType::tgt); }));
  EXPECT_FALSE(needsPassword());
  phone.run([&] { phone.sdk->clearPasswordSig_v2(kAccount); });
  EXPECT_TRUE(needsPassword());

  EXPECT_EQ(phone.exchange(), "failed 16");
  EXPECT_EQ(phone.sdk->serverReplyErrorCode(), 15);
  phone.restart();
  EXPECT_TRUE(phone.ticket(SigType::tgt).sig.isEmpty());
}

TEST_F(LoginTest, TheHostMayWantFresherTicketsAndForgetThoseOfOneAppid) {
  ASSERT_EQ(phone.logIn(), "success");
  ASSERT_EQ(phone.exchange(2002), "success");
  world.machine.runFor(1h);
  const auto isGiven = [&](uint32_t maxAge) {
    return phone.get([&] {
      return !phone.sdk->getMemUserSig_v2(kAccount, kAppid, SigType::tgt, {}, maxAge).isEmpty();
    });
  };
  EXPECT_TRUE(isGiven(0));
  EXPECT_TRUE(isGiven(4000));
  EXPECT_FALSE(isGiven(3600));

  EXPECT_TRUE(phone.get([&] { return phone.sdk->clearUserLoginData(kAccount, 2002); }));
  phone.restart();
  EXPECT_TRUE(phone.ticket(SigType::tgt, 2002).sig.isEmpty());
  EXPECT_FALSE(phone.ticket(SigType::tgt).sig.isEmpty());
}

TEST_F(LoginTest, SigningOutLeavesNothingToLogInWith) {
  ASSERT_EQ(phone.logIn(kPassword, kName), "success");
  EXPECT_TRUE(phone.get([&] { return phone.sdk->clearUserLoginData_v2(kName); }));
  phone.restart();
  EXPECT_TRUE(phone.ticket(SigType::tgt).sig.isEmpty());
  EXPECT_EQ(phone.logIn(QVariant()), "refused 5");
}

TEST_F(LoginTest, WithTheFirstServerDeadTheNextIsReachedOverHttp) {
  phone.settings.setText("login.tcp.addresses", "10.9.9.9:443");
  phone.restart();
  ASSERT_EQ(phone.logIn(), "success");
  EXPECT_EQ(recorded("try").join(' '), "1");
  EXPECT_EQ(recorded("wap").join(' '), "1");
}

TEST_F(LoginTest, NoFailureOfTheNetworkLooksLikeABadCredential) {
  EXPECT_EQ(LoginPhone(world, {}).logIn(), "refused 19") << "no server is known";
  ASSERT_EQ(phone.logIn(), "success");
  world.home.kill();
  EXPECT_EQ(phone.logIn(QVariant()), "failed 1");
  phone.run([] { platform::NetworkFacts::set({.status = platform::NetworkFacts::none}); });
  world.network->setConditions({runtime::SimulatedNetwork::Answer::offline});
  EXPECT_EQ(phone.logIn(QVariant()), "failed 1");
  EXPECT_FALSE(needsPassword());
}

TEST_F(LoginTest, WithoutTheServersKeyNoPasswordGoesOut) {
  const base::Deployment whole = phone.settings;
  phone.settings.setText("login.ecdhKey", "");
  phone.restart();
  EXPECT_EQ(phone.logIn(), "refused 16");
  phone.run([&] { base::shared<LoginDeployment>()->set(whole); });
  EXPECT_EQ(phone.logIn(), "success");
}

TEST_F(LoginTest, ARefusedKeyExchangeIsRepeatedOnce) {
  world.home.loginFaults().add({.kind = LoginFault::code, .replyCode = 180, .times = 2});
  EXPECT_EQ(phone.logIn(), "failed 1");
  EXPECT_EQ(host->error.wErrorCode, 256);
  world.home.loginFaults().add({LoginFault::code, 180});
  EXPECT_EQ(phone.logIn(), "success");
  EXPECT_EQ(recorded("rst2").join(' '), "180 0");
}

TEST_F(LoginTest, ANoticeReplacesTheWordsOfAFailure) {
  service::LoginServer& server = world.server();
  Notice notice;
  notice.msg = "维护中";
  server.setNotice(notice);
  EXPECT_EQ(phone.logIn("guess"), "failed 1");
  EXPECT_EQ(host->error.wErrorCode, 257);
  EXPECT_EQ(host->error.sErrorMsg, "维护中");
}

TEST_F(LoginTest, ADemandThatCannotBeMetEndsTheLoginAndFreesItsSession) {
  for (const auto& [reply, end] :
       {std::pair(3, "failed 17"), {204, "failed 16"}, {220, "failed 220"}}) {
    world.home.loginFaults().add({LoginFault::code, static_cast<uint8_t>(reply)});
    EXPECT_EQ(phone.logIn(), end);
  }
  EXPECT_EQ(phone.logIn(), "success");
}

TEST_F(LoginTest, RequestsOutOfTurnAreRefusedAndDisturbNothing) {
  int64_t tags[2] = {};
  phone.run([&] {
    AuthexSdk_v2& sdk = *phone.sdk;
    EXPECT_EQ(sdk.checkPictureAndLogin_v2("ABCD", host), 6);
    EXPECT_EQ(phone.startLogin(kPassword, " "), 22);
    EXPECT_EQ(phone.startLogin(kPassword.toUtf8()), 16);
    EXPECT_EQ(sdk.getUserSigAndBasicInfoByLogin_v2(kAccount, kAppid, 0, {}, QByteArray("short"),
                                                   AuthexLoginFlag::digest, host),
              16);
    EXPECT_FALSE(sdk.resetLoginProcess_v2(5));

    ASSERT_EQ(sdk.loginWithPasswd_v2(kAccount, kPassword, AuthexLoginFlag::text, host), 0);
    EXPECT_EQ(phone.startLogin(), 6);
    EXPECT_EQ(sdk.refreshPictureData_v2(host), 6);
    for (int64_t& tag : tags) ASSERT_EQ(phone.startLogin("guess", kAccount, 0, &tag), 0);
    EXPECT_TRUE(sdk.resetLoginProcess_v2(tags[0]));
  });
  world.machine.runFor(1min);
  EXPECT_EQ(tags[0], 10);
  EXPECT_EQ(tags[1], 20);
  std::ranges::sort(host->events);
  EXPECT_EQ(host->events, (std::vector<std::string>{"failed 16", "success"}));
  EXPECT_FALSE(needsPassword());
}

TEST_F(LoginTest, ALoginOutlivesItsDelegateAndASecondFacadeWorksToo) {
  phone.run([&] {
    ASSERT_EQ(phone.sdk->getUserSigAndBasicInfoByLogin_v2(kAccount, kAppid, 0, {}, kPassword, 1,
                                                          std::make_shared<RecordingHost>()),
              0);
  });
  world.machine.runFor(1min);
  EXPECT_FALSE(needsPassword());
  phone.run([&] { phone.sdk = AuthexSdk_v2::initWithBasicInfo_v2("1.2.3.4"); });
  EXPECT_EQ(phone.logIn(), "success");
  EXPECT_EQ(host->tag, 0);
  EXPECT_EQ(phone.get([] { return AuthexPlatformInfo::shared()->dwMyPubNo.load(); }), 67'305'985u);
}

TEST_F(LoginTest, FailuresAndSuccessesAreReportedOnceEach) {
  const auto documentOf = [](const QByteArray& package) {
    return bytesOf(base::inflate(viewOf(package.mid(4)), 1 << 20).value());
  };
  phone.settings.setText("login.log.url", "https://cloud.test");
  phone.restart();
  ASSERT_EQ(phone.logIn("guess"), "failed 16");
  const QByteArray posted = reports("log").value(0);
  const QByteArray middle = AuthexUlvoDecrypt(posted.mid(16), posted.left(16)).value();
  const QByteArray key = phone.get([] { return base::shared<LoginDeployment>()->logUploadKey(); });
  EXPECT_TRUE(documentOf(AuthexUlvoDecrypt(middle.mid(10), key).value().mid(33))
                  .contains(R"("rst1": "16")"));

  // Without an "ST" the channel refuses the report; its record goes with the next one.
  world.home.loginFaults().add({LoginFault::code, 0});
  phone.logIn();
  ASSERT_EQ(phone.logIn(), "success");
  ASSERT_EQ(reports("report").size(), 1);
  const QByteArray document = documentOf(reports("report").front());
  EXPECT_EQ(document.count("rst1"), 2);
  EXPECT_FALSE(document.contains(R"("rst1": "16")"));
}

/// The file as it is, and whatever it holds compressed.
QByteArray everythingIn(const QString& path) {
  QByteArray content = platform::files::read(path).value();
  if (!path.contains("AuthexCache")) return content;
  QByteArray lines;
  for (base::ByteReader in(viewOf(content)); !in.atEnd();) {
    lines += bytesOf(base::inflate(in.takeCounted<uint32_t>(), 1 << 24).value());
  }
  return lines;
}

bool othersCanRead(const QString& path, const QString& root) {
  if (!(QFile::permissions(path) & (QFile::ReadGroup | QFile::ReadOther))) return false;
  for (QDir folder = QFileInfo(path).dir(); folder.path() != root; folder.cdUp()) {
    if (!(QFile::permissions(folder.path()) & (QFile::ExeGroup | QFile::ExeOther))) return false;
  }
  return true;
}

TEST_F(LoginTest, NoSecretIsInALogOrInAFileThatOthersCanRead) {
  world.changeAccount([](auto& account) { account.isLocked = true; });
  phone.run([&] { phone.sdk->addSKeyDomain("a.example"); });
  ASSERT_EQ(phone.logIn(kPassword, kName, 0x22F72B7), "sms");
  const QString smsCode = world.server().lastSmsCode(kPhoneNo);
  ASSERT_EQ(typeSms(smsCode), "success");

  // The first may lie nowhere in the clear, the second in private files.
  QByteArrayList sealed{kPassword.toUtf8(), AuthexMd5HashBuffer(kPassword.toUtf8())};
  QByteArrayList kept;
  const auto collect = [&] {
    AuthexPlatformInfo& info = *AuthexPlatformInfo::shared();
    const MemSig tgtgt = info.decodeUserPwdSigData(info.config.pwdSigUser(kUin), kUin).value();
    for (const MemSig& sig :
         host->sigs + phone.sdk->getMemSKeySig_v2(kAccount, {"a.example"}) + QList{tgtgt}) {
      sealed << sig.sig << sig.sigKey;
    }
    sealed << info.ecdhKeys()->ecdhShareKey;
    kept << info.keys.tgtgtKeyFromKeyChain() << info.config.noPicSigUser(kUin)
         << info.config.secGuidInfo(kUin).secG << info.config.secGuidInfo(kUin).devPwd;
    ErrorLogReport::singleton()->syncLog();
  };
  phone.run(collect);
  ASSERT_EQ(phone.exchange(2002), "success");
  phone.run(collect);
  sealed.removeAll(QByteArray());
  ASSERT_GT(sealed.size(), 20);

  const auto expectNone = [](const QByteArrayList& secrets, const QByteArray& text,
                             const QString& where) {
    for (const QByteArray& secret : secrets) {
      for (const QByteArray& form : {secret, secret.toHex(), secret.toHex().toUpper(),
                                     secret.toHex(' '), secret.toBase64()}) {
        EXPECT_FALSE(text.contains(form)) << where.toStdString() << ": " << secret.toHex().data();
      }
    }
  };
  const QByteArrayList all = sealed + kept + QByteArrayList{smsCode.toUtf8()};
  expectNone(all, host->lines.toUtf8(), "the host's log");
  bool hasReadTheLog = false;
  for (QDirIterator file(phone.root(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
       file.hasNext();) {
    const QString path = file.next();
    const QByteArray content = everythingIn(path);
    const bool isLog = path.contains("AuthexCache") || path.endsWith("authex_login_log");
    hasReadTheLog = hasReadTheLog || content.contains("Save password to config ok");
    expectNone(isLog || othersCanRead(path, phone.root()) ? all : sealed, content, path);
  }
  EXPECT_TRUE(hasReadTheLog);
}

}  // namespace
