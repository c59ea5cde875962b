#include <random>

#include "sdk/login/engine/DevLockCmd.h"
#include "sdk/login/engine/DeviceTlvs.h"
#include "sdk/login/engine/StoringCommands.h"
#include "sdk/login/engine/testing/ChannelClient.h"
#include "service/login/tests/LoginWorld.h"

namespace service::testing {
namespace {

const QString kNewPhone = "13900000001";

class SideChannelServiceTest : public ::testing::Test {
 protected:
  LoginServer& server() { return world.home.login(); }

  /// The payload of the answer; null for a failure. With a user it travels under the ticket.
  QByteArray carry(Phone& from, uint32_t role, const QByteArray& request, uint32_t user = 0) {
    const auto client = std::make_shared<ChannelClient>();
    auto channel = std::make_shared<AuthexTranSdk>(client);
    from.run([&] {
      EXPECT_EQ(user ? channel->sendToAuthexTran(QString::number(user), kAppid, role, request)
                     : channel->sendToAuthexTranECDH(kAppid, role, request),
                AuthexTranSdk::sent);
    });
    EXPECT_TRUE(world.machine.runUntil([&] { return !client->results.empty(); }, 1min));
    from.run([&] { channel.reset(); });
    return client->payload;
  }
  template <class Command>
  void ask(Phone& from, uint32_t role, Command& command, uint32_t user = 0) {
    QByteArray request;
    from.run([&] { EXPECT_EQ(command.encode(request), 0); });
    const QByteArray answer = carry(from, role, request, user);
    from.run([&] { EXPECT_EQ(command.decode(answer), 0); });
  }

  void logInAndKeepTickets(Phone& on, uint32_t uin, const QString& password) {
    ASSERT_EQ(on.logIn(password, uin), "success");
    on.run([&] {
      AuthexPlatformInfo::shared()->tickets.change(uin, [&](MemUserAppidSig& user) {
        for (auto [name, ticket] : {std::pair{"TGT", on.tgt()}, {"ST", on.st()}}) {
          ticket.sigName = name;
          user.userSigList.setMemSig(ticket);
        }
      });
    });
  }

  RegisterCmd_0xa submitPhone(const QString& number) {
    RegisterCmd_0xa command;
    command.phoneNo = number;
    ask(phone, role::registration, command);
    return command;
  }
  RegisterCmd_0x6 create(const QByteArray& token, const QString& code, const QString& password,
                         const QString& name = kNewPhone) {
    RegisterCmd_0x6 command;
    command.tokenData = token;
    command.msgCode = code;
    command.userPwd = password;
    command.regAccount = name;
    ask(phone, role::registration, command);
    return command;
  }

  /// The server's result for one request of the device lock.
  uint32_t lockStep(DevLockCmd& lock, const std::function<void(QByteArray&)>& encode) {
    QByteArray request;
    phone.run([&] { encode(request); });
    const QByteArray answer = carry(phone, role::deviceLock, request, kUser);
    std::optional<uint32_t> result;
    phone.run([&] {
      base::ByteReader reader(viewOf(answer));
      AuthexErrInfo tips;
      if (lock.decodeDevLockHead(reader) != 0 || !lock.decodeDevLockTlvList(reader)) return;
      result = lock.getServerResult(tips);
    });
    return result.value();
  }

  World world;
  Phone phone{world};
};

TEST_F(SideChannelServiceTest, AProvenPhoneMakesAnAccountThatLogsIn) {
  EXPECT_EQ(submitPhone(SimulatedHome::kPhone).cReplayCode, 16);
  const QByteArray token = submitPhone("86-" + kNewPhone).tokenData;
  const QString code = server().lastSmsCode(kNewPhone);

  EXPECT_EQ(create({}, {}, "password").cReplayCode, 16);
  EXPECT_EQ(create(token, "wrong", "password").cReplayCode, 118);
  EXPECT_EQ(create(token, code, "short").cReplayCode, 126);
  EXPECT_EQ(create(token, code, "password", "13700000000").cReplayCode, 16);
  const RegisterCmd_0x6 made = create(token, code, "password", "bob@zelvar.test");
  ASSERT_EQ(made.cReplayCode, 0);
  EXPECT_TRUE(world.home.cloud().hasUser(made.llUin));
  EXPECT_EQ(phone.logIn("password", static_cast<uint32_t>(made.llUin)), "success");

  RegisterCmd_0x7 name;
  name.queryStr = "Bob@zelvar.test";
  ask(phone, role::registration, name);
  EXPECT_EQ(name.cReplayCode, 2);
}

TEST_F(SideChannelServiceTest, AQrCodeLogsInAsWhoeverScannedAndConfirmedIt) {
  Phone screen(world), stranger(world);
  world.home.run([&] { server().addAccount({.uin = kUser + 1}, "other"); });
  logInAndKeepTickets(phone, kUser, world.home.password());
  logInAndKeepTickets(stranger, kUser + 1, "other");

  QRCodeCmd_0x31 show;
  screen.run([&] { show.addReqTlv(std::make_shared<QRCodeTlv_22>(qrApplicationTlv(kAppid))); });
  ask(screen, role::qrCode, show);
  const QByteArray seen =
      *authex_base64_decode_url(server().lastQrText().section("k=", 1).toLatin1());
  const auto query = [&](const QByteArray& signature) {
    QRCodeCmd_0x12 command;
    command.qrSig = signature;
    ask(screen, role::qrCode, command);
    return int{command.cResult};
  };
  const auto scan = [&](auto command, Phone& by, uint32_t user) {
    command.qrCodeSig = seen;
    command.clientSt = by.tgt().sig;
    if constexpr (requires { command.guid; }) command.guid = QByteArray(16, 'g');
    ask(by, role::qrCode, command, user);
    return int{command.cResult};
  };

  EXPECT_EQ(scan(QRCodeCmd_0x14(), phone, kUser), 16);
  EXPECT_EQ(scan(QRCodeCmd_0x13(), phone, 0), 16);
  EXPECT_EQ(scan(QRCodeCmd_0x13(), phone, kUser), 0);
  EXPECT_EQ(scan(QRCodeCmd_0x14(), stranger, kUser + 1), 16);
  EXPECT_EQ(query(show.qrSig), 48);
  EXPECT_EQ(scan(QRCodeCmd_0x14(), phone, kUser), 0);
  EXPECT_EQ(query(seen), 17);
  ASSERT_EQ(query(show.qrSig), 0);
  EXPECT_EQ(screen.step([](AuthexProtocol& engine) {
    const AuthexPlatformInfo& platform = *AuthexPlatformInfo::shared();
    Phone::begin(engine);
    const auto stored = platform.decodeUserPwdSigData(platform.config.pwdSigUser(kUser), kUser);
    return engine.loginWithPasswd(stored.value(), {}, 7);
  }),
            "success");
  world.machine.runFor(2min);
  EXPECT_EQ(query(show.qrSig), 17);
}

TEST_F(SideChannelServiceTest, TheDeviceLockStopsOtherDevicesUntilItIsTurnedOff) {
  logInAndKeepTickets(phone, kUser, world.home.password());
  const QString account = QString::number(kUser);
  std::optional<DevLockCmd> made;
  phone.run([&] { made.emplace(kAppid, 1, 9); });
  DevLockCmd& lock = *made;
  const auto query = [&](QByteArray& out) { lock.encodeQueryDevLockStatus(account, out); };
  const auto check = [&](const QString& code, const QByteArray& key) {
    return lockStep(lock,
                    [&](QByteArray& out) { lock.encodeCheckDevLockSms(account, out, code, key); });
  };
  const auto logInAsAnotherDevice = [&] {
    Phone other(world);
    other.run([] { AuthexPlatformInfo::shared()->deviceGuid.replace(QByteArray(16, 'o')); });
    return other.logIn();
  };

  ASSERT_EQ(lockStep(lock, query), 0u);
  EXPECT_EQ(check({}, "no key was offered"), 1209u);
  ASSERT_EQ(lockStep(lock, [&](QByteArray& out) { lock.encodeAskDevLockSms(out); }), 0u);
  ASSERT_EQ(check(server().lastSmsCode(SimulatedHome::kPhone), {}), 0u);
  EXPECT_EQ(logInAsAnotherDevice(), "sms");
  EXPECT_EQ(phone.logIn(), "device secret");

  ASSERT_EQ(lockStep(lock, [&](QByteArray& out) { lock.closeDevLockSec(account, out); }), 0u);
  EXPECT_EQ(logInAsAnotherDevice(), "success");

  ASSERT_EQ(lockStep(lock, query), 0u);
  EXPECT_EQ(check({}, lock.devLockTlvList().bytes(kDevLockSppKeyTag)), 0u);
  EXPECT_TRUE(server().account(kUser)->isLocked);

  QByteArray close;
  phone.run([&] { lock.closeDevLockSec(account, close); });
  EXPECT_TRUE(carry(phone, role::deviceLock, close).isNull());
  EXPECT_TRUE(server().account(kUser)->isLocked);
}

TEST_F(SideChannelServiceTest, ScrambledRequestsAreRefusedOrAnsweredButGiveNoTickets) {
  RegisterCmd_0xa submit;
  RegisterAccountCmd account;
  QRCodeCmd_0x12 query;
  QByteArray packets[3];
  world.home.run([&] {
    submit.encode(packets[0]);
    account.encode(packets[1]);
    query.encode(packets[2]);
    LoginRequestBody step{0x9};
    for (const uint16_t tag : {0x100, 0x104, 0x106, 0x10A, 0x112, 0x116, 0x144, 0x511}) {
      step.tlvs.add(AuthexTlvFactory::initTlvWithTag(tag));
    }
    std::mt19937 chance(1);
    for (size_t i = 0; i < 8000; ++i) {
      const bool isStep = i % 4 == 3;
      step.wSubCmd = chance() % 0x15;
      const uint32_t role = i % 4 == 2 ? role::qrCode : role::registration;
      RequestFrame frame{{.wCommand = isStep ? kLoginCommand : kTransportCommand, .dwUin = kUser}};
      frame.randomKey = QByteArray(16, 'k');
      frame.body =
          isStep ? Fields::write(step)
                 : Fields::write(TransportRequest{0, 0, role, {}, {}, "time" + packets[i % 4]});
      frame.body[chance() % frame.body.size()] = static_cast<char>(chance());
      const std::string reply = server().answer(viewOf(frame.seal({})));
      if (reply.empty() || !isStep) continue;
      LoginReplyBody body;
      ASSERT_TRUE(Fields::read(
          *ReplyFrame::openRest(bytesOf(reply).mid(16), {frame.randomKey}, 10'240), body));
      ASSERT_NE(body.cReplyCode, 0);
    }
  });
}

}  // namespace
}  // namespace service::testing
