#pragma once

#include <gtest/gtest.h>

#include "base/testing/QuietLog.h"
#include "platform/foundation/Folders.h"
#include "sdk/login/engine/AuthexProtocol.h"
#include "sdk/login/store/AuthexPlatformInfo.h"
#include "sdk/login/store/LoginQueue.h"
#include "service/login/LoginServer.h"
#include "service/simulated/SimulatedHome.h"

namespace service::testing {

using namespace std::chrono_literals;

constexpr uint32_t kUser = SimulatedHome::kUser;
constexpr uint32_t kAppid = 1001;

/// Stands where the login session does, and writes down how each step has ended.
struct Session : AuthexSelfCallBackProcotol {
  std::vector<std::string> ends;
  AuthexErrInfo error;
  AuthexMbPhoneInfo phone;
  std::vector<ProcessNetworkInfo> exchanges;
  std::optional<QByteArray> waiver;
  bool bySms = false;

  void caculateChallenge() override { ends.push_back("challenge"); }
  void protocolLoginSuccessSig() override { ends.push_back("success"); }
  void protocolNegotiateSecGUID() override { ends.push_back("device secret"); }
  void protocolShowPicture() override { ends.push_back("picture"); }
  void protocolInputSmsCodeBySmsVerifyLogin() override { ends.push_back("login sms"); }
  void protocolInputSmsCode(const AuthexMbPhoneInfo& told) override {
    phone = told;
    ends.push_back("sms");
  }
  void protocolLoginFailed(int result, const AuthexErrInfo& told) override {
    error = told;
    ends.push_back("failed " + std::to_string(result));
  }
  void protocolLoginError(int result, const AuthexErrInfo& told) override {
    error = told;
    ends.push_back("error " + std::to_string(result));
  }
  void networkInfo(const ProcessNetworkInfo& exchange) override { exchanges.push_back(exchange); }
  void setEcdhBackSig(const QByteArray& signature) override { waiver = signature; }
  std::optional<QByteArray> ecdhBackSig() const override { return waiver; }
  bool isSmsVerifyLogin() const override { return bySms; }
};

/// A simulated machine with the cloud at home on it.
struct World {
  explicit World(uint64_t seed = 1) : machine(seed) {}
  void lockAccount() { change([](LoginAccount& account) { account.isLocked = true; }); }
  void change(const std::function<void(LoginAccount&)>& edit) {
    LoginAccount account = home.login().account(kUser).value();
    edit(account);
    home.login().updateAccount(account);
  }

  base::testing::QuietLog quiet;
  base::Simulation machine;
  std::shared_ptr<runtime::SimulatedNetwork> network = runtime::SimulatedNetwork::make();
  SimulatedHome home{machine, network};
};

/// A program of that machine with the real engine.
class Phone {
 public:
  explicit Phone(World& world, base::Deployment settings = SimulatedHome::deployment())
      : world_(world), settings_(std::move(settings)) {
    start();
  }
  ~Phone() { stop(); }
  void restart() {
    stop();
    start();
  }

  /// Runs the block on the login queue.
  void run(const base::Block& block) {
    world_.machine.call(program_, [&] { authexRunQueue().sync(block); });
  }

  /// Starts a step and tells how it has ended.
  std::string step(const std::function<AuthexProtocol::StepResult(AuthexProtocol&)>& start) {
    const size_t before = session->ends.size();
    AuthexProtocol::StepResult result{};
    run([&] { result = start(*engine); });
    if (result != AuthexProtocol::sent) return "not sent " + std::to_string(result);
    const bool ended = world_.machine.runUntil([&] { return session->ends.size() > before; }, 5min);
    return ended ? session->ends.back() : "no end";
  }

  /// What the session does before the first step of a login.
  static void begin(AuthexProtocol& engine, uint32_t uin = kUser, uint32_t appid = kAppid) {
    engine.resetProtocol();
    engine.setPkgHeadUin(uin);
    engine.setSrcAppid(appid, 1, appid, 1);
  }
  static AuthexProtocol::StepResult sendPassword(AuthexProtocol& engine, const QString& password) {
    const auto ticket = engine.genTGTGTbyPasswd(AuthexMd5HashBuffer(password.toUtf8()),
                                                engine.pkgHeadUin(), 1, 1, 0);
    return engine.loginWithPasswd(ticket.value(), {}, 1);
  }
  std::string logIn(const QString& password, uint32_t uin = kUser) {
    return step([&](AuthexProtocol& protocol) {
      begin(protocol, uin);
      return sendPassword(protocol, password);
    });
  }
  std::string logIn() { return logIn(world_.home.password()); }

  /// A ticket of the last replies.
  MemSig ticket(uint16_t tag, uint16_t keyTag, uint32_t appid = kAppid) const {
    MemSig found;
    found.dwAppid = appid;
    found.sig = buffOf(engine->sigTlvDictByTag(tag)[appid]);
    found.sigKey = buffOf(engine->sigTlvDictByTag(keyTag)[appid]);
    return found;
  }
  MemSig tgt() const { return ticket(0x10A, 0x10D); }
  MemSig st() const { return ticket(0x114, 0x10E); }
  MemSig passwordTicket() const { return ticket(0x106, 0x10C); }

  std::shared_ptr<Session> session;
  std::shared_ptr<AuthexProtocol> engine;

 private:
  void start() {
    program_ = world_.machine.start("phone");
    world_.machine.call(program_, [this] {
      world_.network->join();
      platform::setRootFolder(QString::fromStdString(folder_.path()));
      platform::HttpClient::setSharedTransport(world_.home.downloads(0));
      base::shared<LoginDeployment>()->set(settings_);
    });
    session = std::make_shared<Session>();
    run([this] { engine = std::make_shared<AuthexProtocol>(kAuthexClientVersion, 0, 1, session); });
  }
  void stop() {
    run([this] { engine.reset(); });
    world_.machine.kill(program_);
  }

  World& world_;
  const base::Deployment settings_;
  const base::testing::TempFolder folder_;
  base::Simulation::Program program_;
};

}  // namespace service::testing
