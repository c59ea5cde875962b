#include <openssl/bn.h>

#include <QImage>
#include <QRegularExpression>

#include "sdk/login/store/AuthexWording.h"
#include "sdk/login/wire/PasswordBlock.h"
#include "service/login/tests/LoginWorld.h"

namespace service::testing {
namespace {

using Engine = AuthexProtocol;

class LoginStepsTest : public ::testing::Test {
 protected:
  LoginServer& server() { return world.home.login(); }
  QString smsCode() { return server().lastSmsCode(SimulatedHome::kPhone); }

  std::string typeLetters(const QString& letters) {
    return phone.step([&](Engine& engine) {
      engine.disconnect();
      engine.basicTlvToFill<AuthexTlv_0x2>().sCode = letters;
      return engine.checkPic();
    });
  }
  std::string typeSms(const QString& code) {
    return phone.step([&](Engine& engine) {
      engine.basicTlvToFill<AuthexTlv_0x17c>().sSmsCode = code;
      engine.addBasicBytes(0x401, deviceSecret);
      return engine.checkSmsCode();
    });
  }
  std::string askForSms() {
    return phone.step([](Engine& engine) {
      engine.basicTlvToFill<AuthexTlv_0x17a>();
      return engine.refreshSmsCode();
    });
  }
  std::string logInWithProof(const QByteArray& secret) {
    return phone.step([&](Engine& engine) {
      Phone::begin(engine);
      engine.addBasicBytes(0x400, AuthexUlvoEncrypt("this device", secret));
      return Phone::sendPassword(engine, world.home.password());
    });
  }
  std::string exchange(const MemSig& tgt, uint32_t uin = kUser, uint32_t appid = kAppid) {
    return phone.step([&](Engine& engine) {
      Phone::begin(engine, uin, appid);
      return engine.exchangeSig(tgt);
    });
  }
  std::string spend(const MemSig& passwordTicket) {
    return phone.step([&](Engine& engine) {
      Phone::begin(engine);
      return engine.exchangeSigWithNoPicSig(passwordTicket, "any");
    });
  }

  World world;
  Phone phone{world};
  const QByteArray deviceSecret = "0123456789abcdef";
};

/// The plain search, by the definition.
QByteArray solve(const AuthexTlv_0x122& challenge) {
  const auto number = [](const QByteArray& bytes) {
    return std::shared_ptr<BIGNUM>(
        BN_bin2bn(reinterpret_cast<const uint8_t*>(bytes.data()), int(bytes.size()), nullptr),
        &BN_free);
  };
  const auto g = number(challenge.G), n = number(challenge.N), y = number(challenge.Y);
  const auto x = number(challenge.S), power = number("");
  const std::shared_ptr<BN_CTX> context(BN_CTX_new(), &BN_CTX_free);
  BN_mod_exp(power.get(), g.get(), x.get(), n.get(), context.get());
  for (int tries = 0; tries < 10'000 && BN_cmp(power.get(), y.get()) != 0; ++tries) {
    BN_add_word(x.get(), 1);
    BN_mod_mul(power.get(), power.get(), g.get(), n.get(), context.get());
  }
  QByteArray answer(BN_num_bytes(x.get()), '\0');
  BN_bn2bin(x.get(), reinterpret_cast<uint8_t*>(answer.data()));
  return answer;
}

TEST_F(LoginStepsTest, APasswordGivesTheTicketsThatWereAskedFor) {
  ASSERT_EQ(phone.step([&](Engine& engine) {
    Phone::begin(engine);
    engine.basicTlvToFill<AuthexTlv_0x100>().dwGetSig = 0x1230E0;
    engine.basicTlvToFill<AuthexTlv_0x511>().domainDict["zelvar.test"] = 1;
    engine.setOtherAppidList({7, 8}, 0x400);
    return Phone::sendPassword(engine, world.home.password());
  }),
            "success");
  std::vector<uint16_t> tags;
  for (const auto& [tag, byAppid] : phone.engine->reslutSigTlvList()) tags.push_back(tag);
  EXPECT_EQ(tags, (std::vector<uint16_t>{0x103, 0x106, 0x10A, 0x10C, 0x10D, 0x10E, 0x114, 0x11D,
                                         0x120, 0x121, 0x136, 0x16A, 0x16D, 0x512}));
  EXPECT_EQ(phone.engine->sigTlvDictByTag(0x11D).size(), 2u);
  EXPECT_EQ(phone.st().sigKey.size(), 16);
  EXPECT_EQ(phone.engine->basicTlv<AuthexTlv_0x11a>()->sNickName, "Ada");
  EXPECT_TRUE(phone.engine->basicTlv<AuthexTlv_0x167>()->sImgUrl.contains("/avatar/"));
  phone.run(
      [] { EXPECT_GT(AuthexPlatformInfo::shared()->config.sigVailidateBySigType(0x120), 0u); });
}

TEST_F(LoginStepsTest, AWrongPasswordAndAnUnknownNumberLookAlike) {
  for (const uint32_t uin : {kUser, kUser + 1}) {
    EXPECT_EQ(phone.logIn("wrong", uin), "failed 16");
    EXPECT_EQ(phone.engine->cReplyCode(), 1);
    EXPECT_EQ(phone.engine->replyCodeActionType(), 1);
    EXPECT_TRUE(phone.engine->reslutSigTlvList().empty());
    phone.run([&] {
      EXPECT_EQ(phone.session->error.sErrorMsg, wording(kWordingAccountOrPasswordError));
    });
  }
}

TEST_F(LoginStepsTest, TheStoredKeyOfAnAccountIsNoPassword) {
  const QByteArray stolen = server().account(kUser)->passwordKey;
  EXPECT_EQ(phone.step([&](Engine& engine) {
    Phone::begin(engine);
    PasswordBlock block;
    MemSig forged;
    forged.sigKey = block.A1_Key = deviceSecret;
    forged.sig = block.seal(stolen);
    return engine.loginWithPasswd(forged, {}, 1);
  }),
            "failed 16");
}

TEST_F(LoginStepsTest, WrongPasswordsCostAPictureAndALockAnSms) {
  world.lockAccount();
  for (int i = 0; i < LoginSteps::kTriesBeforePicture; ++i)
    ASSERT_EQ(phone.logIn("x"), "failed 16");
  ASSERT_EQ(phone.logIn(), "picture");
  const QByteArray first = phone.engine->basicTlv<AuthexTlv_0x105>()->acPicData;
  EXPECT_FALSE(QImage::fromData(first).isNull());
  EXPECT_EQ(typeSms("000000"), "not sent 4");

  EXPECT_EQ(typeLetters("1111"), "picture");
  EXPECT_EQ(phone.step([](Engine& engine) { return engine.refreshPic(); }), "picture");
  EXPECT_NE(phone.engine->basicTlv<AuthexTlv_0x105>()->acPicData, first);
  ASSERT_EQ(typeLetters(server().lastPictureLetters().toLower()), "sms");
  EXPECT_EQ(phone.session->phone.sPhoneNo, "138******00");

  EXPECT_EQ(typeSms("wrong"), "error 163");
  EXPECT_EQ(askForSms(), "sms");
  ASSERT_EQ(typeSms(smsCode()), "success");
  EXPECT_FALSE(phone.tgt().sig.isEmpty());

  // From now on the device is known by its secret, and by nothing less.
  EXPECT_EQ(logInWithProof(deviceSecret), "success");
  EXPECT_EQ(logInWithProof("another secret .."), "sms");
}

TEST_F(LoginStepsTest, APictureDoesNotPassAWrongPasswordAndCannotBeSkipped) {
  world.change([](LoginAccount& account) { account.wrongPasswords = 3; });
  ASSERT_EQ(phone.logIn("wrong"), "picture");
  EXPECT_EQ(phone.step([&](Engine& engine) {
    engine.addBasicBytes(0x401, deviceSecret);
    return engine.negotiateSecGUID();
  }),
            "failed 19");
  EXPECT_EQ(typeLetters(server().lastPictureLetters()), "failed 16");
}

TEST_F(LoginStepsTest, ManyWrongPasswordsCostAChallengeAsWell) {
  world.change([](LoginAccount& account) { account.wrongPasswords = 6; });
  for (const bool solves : {false, true}) {
    ASSERT_EQ(phone.logIn(), "picture");
    ASSERT_EQ(typeLetters(server().lastPictureLetters()), "challenge");
    EXPECT_EQ(phone.step([&](Engine& engine) {
      const QByteArray answer = solve(*engine.basicTlv<AuthexTlv_0x122>());
      engine.basicTlvToFill<AuthexTlv_0x123>().X = solves ? answer : answer + '1';
      engine.disconnect();
      return engine.checkChallenge(1500);
    }),
              solves ? "success" : "failed 19");
  }
  EXPECT_EQ(phone.session->exchanges.back().dwCalUsed, 1500u);
  EXPECT_EQ(phone.logIn(), "success");
}

TEST_F(LoginStepsTest, AnSmsCodeCannotBeGuessedAtLength) {
  world.lockAccount();
  ASSERT_EQ(phone.logIn(), "sms");
  for (int i = 0; i < 5; ++i) ASSERT_EQ(typeSms("guess"), "error 163");
  EXPECT_EQ(typeSms(smsCode()), "error 163");
  ASSERT_EQ(askForSms(), "sms");
  EXPECT_EQ(typeSms(smsCode()), "success");
}

TEST_F(LoginStepsTest, APhoneNumberStandsForTheAccount) {
  const auto lookUp = [&](const QString& name) {
    return phone.step([&](Engine& engine) {
      Phone::begin(engine, 0);
      engine.addBasicTlv(std::make_shared<AuthexTlv_String>(0x112, name));
      return engine.nameToUin();
    });
  };
  EXPECT_EQ(lookUp("nobody@zelvar.test"), "failed 16");
  ASSERT_EQ(lookUp(QString("86-") + SimulatedHome::kPhone), "success");
  EXPECT_EQ(phone.engine->basicTlv<AuthexTlv_0x113>()->dwUin, kUser);
}

TEST_F(LoginStepsTest, AnSmsCodeStandsForThePassword) {
  phone.session->bySms = true;
  const QByteArray digest = AuthexMd5HashBuffer("made up");
  const auto mainAccount = [] {
    return AuthexPlatformInfo::shared()->pending.ddwSmsVerifyLoginMUin;
  };
  const auto type = [&](const QString& code) {
    return phone.step([&](Engine& engine) {
      engine.basicTlvToFill<AuthexTlv_0x127>().msgCode = code;
      engine.basicTlvToFill<AuthexTlv_0x184>().sMS2 = PasswordBlock::keyFor(digest, mainAccount());
      return engine.checkSmsVerifyLoginCode();
    });
  };
  ASSERT_EQ(phone.step([](Engine& engine) {
    Phone::begin(engine);
    engine.addBasicTlv(std::make_shared<AuthexTlv_String>(0x112, SimulatedHome::kPhone));
    return engine.checkSmsVerifyLoginAccount();
  }),
            "login sms");
  EXPECT_EQ(type("wrong"), "error 216");
  EXPECT_EQ(phone.session->error.wErrorCode, 81);
  EXPECT_EQ(phone.step([](Engine& e) { return e.refreshSmsVerifyLoginCode(); }), "login sms");
  ASSERT_EQ(type(smsCode()), "success");
  ASSERT_EQ(phone.step([&](Engine& engine) {
    return engine.loginWithPasswd(*engine.genTGTGTbyPasswd(digest, kUser, 1, 3, mainAccount()), {},
                                  32);
  }),
            "success");
  EXPECT_EQ(exchange(phone.tgt()), "success");
}

TEST_F(LoginStepsTest, TicketsOutliveTheServerAndBuyThoseOfAnotherApplication) {
  ASSERT_EQ(phone.logIn(), "success");
  const MemSig tgt = phone.tgt();
  const MemSig remembered = phone.passwordTicket();
  world.home.kill();
  world.home.start();
  phone.restart();
  ASSERT_EQ(exchange(tgt, kUser, 2002), "success");
  EXPECT_FALSE(phone.ticket(0x114, 0x10E, 2002).sig.isEmpty());

  world.machine.runFor(31 * 24h);
  EXPECT_EQ(exchange(tgt), "failed 16");
  EXPECT_EQ(phone.engine->cReplyCode(), 15);
  ASSERT_EQ(spend(remembered), "success");
  EXPECT_NE(phone.passwordTicket().sig, remembered.sig);
}

TEST_F(LoginStepsTest, ATicketOpensOnlyItsOwnDoorForItsOwnHolder) {
  world.home.run([&] { server().addAccount({.uin = kUser + 1}, "other"); });
  ASSERT_EQ(phone.logIn(), "success");
  const MemSig tgt = phone.tgt(), st = phone.st();
  MemSig withoutKey = tgt;
  withoutKey.sigKey = deviceSecret;
  EXPECT_EQ(exchange(tgt, kUser + 1), "failed 16");
  EXPECT_EQ(exchange(st), "failed 16");
  EXPECT_EQ(exchange(withoutKey), "failed 16");
  EXPECT_EQ(spend(tgt), "failed 16");
}

TEST_F(LoginStepsTest, AD2BuysTicketsAndAQuickLoginAPasswordTicketForAnother) {
  ASSERT_EQ(phone.step([&](Engine& engine) {
    Phone::begin(engine);
    engine.basicTlvToFill<AuthexTlv_0x100>().dwGetSig |= 0x40000;
    return Phone::sendPassword(engine, world.home.password());
  }),
            "success");
  const MemSig tgt = phone.tgt(), d2 = phone.ticket(0x143, 0x305), own = phone.passwordTicket();
  EXPECT_EQ(phone.step([&](Engine& engine) {
    Phone::begin(engine);
    return engine.exchangeSigByD2(tgt, d2);
  }),
            "success");

  const auto quickLogin = [&](bool hasDeviceFlag) {
    return phone.step([&](Engine& engine) {
      Phone::begin(engine);
      engine.basicTlvToFill<AuthexTlv_0x148>();
      if (hasDeviceFlag) engine.basicTlvToFill<AuthexTlv_0x153>();
      return engine.quickLogin(own, {});
    });
  };
  EXPECT_EQ(quickLogin(false), "not sent 4");
  ASSERT_EQ(quickLogin(true), "success");
  TlvList handedOver;
  ASSERT_TRUE(Fields::read(phone.engine->basicBytes(0x169), handedOver));
  MemSig other;
  other.sig = handedOver.bytes(0x106);
  other.sigKey = handedOver.bytes(0x10C);
  EXPECT_EQ(spend(other), "success");
}

/// Talks to the page on which a forgotten password is reset.
class PasswordResetTest : public LoginStepsTest {
 protected:
  QString post(const QByteArray& form) {
    std::string page;
    world.home.run([&] {
      page =
          world.home.web().answer({"POST", "/password/reset-account", {}, form.toStdString()}).body;
    });
    return QString::fromStdString(page);
  }
  QByteArray sendCode(const QByteArray& account) {
    return hidden("token", post("account=" + account));
  }
  static QByteArray hidden(const QString& name, const QString& page) {
    return QRegularExpression("name=\"" + name + "\" value=\"(\\w+)")
        .match(page)
        .captured(1)
        .toLatin1();
  }
  bool reset(const QByteArray& token, const QString& code, const QByteArray& password) {
    const QByteArray form =
        "token=" + token + "&code=" + code.toLatin1() + "&password=" + password.toPercentEncoding();
    return post(form).contains("新密码已设置");
  }
};

TEST_F(PasswordResetTest, TheNewPasswordSignsInAndAllThatSignedInBeforeIsOut) {
  ASSERT_EQ(phone.logIn(), "success");
  const MemSig tgt = phone.tgt(), remembered = phone.passwordTicket();
  const QByteArray token = sendCode(SimulatedHome::kPhone);
  EXPECT_TRUE(reset(token, smsCode(), "new + longer"));
  EXPECT_EQ(exchange(tgt), "failed 16");
  EXPECT_EQ(spend(remembered), "failed 16");
  world.home.kill();
  world.home.start();
  EXPECT_NE(phone.logIn(), "success");
  ASSERT_EQ(phone.logIn("new + longer"), "success");
  EXPECT_EQ(exchange(phone.tgt()), "success");
}

TEST_F(PasswordResetTest, NeedsTheCodeOfTheAccountsPhone) {
  const QByteArray token = sendCode("700100");
  for (const char* weak : {"short", "123456789", "longer than 16 letters"}) {
    EXPECT_FALSE(reset(token, smsCode(), weak));
  }
  for (int guess = 0; guess < 5; ++guess) EXPECT_FALSE(reset(token, "guess", "new password"));
  EXPECT_FALSE(reset(token, smsCode(), "new password")) << "wrong guesses spend the code";
  EXPECT_EQ(sendCode("nobody").size(), token.size()) << "the page tells of no account";
  EXPECT_EQ(phone.logIn(), "success");
}

}  // namespace
}  // namespace service::testing
