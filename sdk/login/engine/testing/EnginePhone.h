#pragma once

#include "base/Simulation.h"
#include "base/testing/TempFolder.h"
#include "platform/foundation/files/Folders.h"
#include "sdk/login/engine/AuthexProtocol.h"
#include "sdk/login/store/LoginQueue.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/runtime/testing/SimulatedNetwork.h"

/// Stands where the login session does, and writes down how each step has ended.
struct RecordingSession : AuthexSelfCallBackProcotol {
  std::vector<std::string> ends;
  AuthexErrInfo error;
  AuthexMbPhoneInfo phone;
  std::vector<ProcessNetworkInfo> exchanges;
  std::optional<QByteArray> waiver;
  QVariantMap retryHost;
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
  void addRetryHost(const QString& key, const QVariantMap& entry) override {
    retryHost[key] = entry;
  }
  void setEcdhBackSig(const QByteArray& signature) override { waiver = signature; }
  std::optional<QByteArray> ecdhBackSig() const override { return waiver; }
  bool isSmsVerifyLogin() const override { return bySms; }
};

/// A program of a simulated machine with the real engine.
class EnginePhone {
 public:
  using MakeTransport = std::function<std::shared_ptr<platform::HttpTransport>()>;
  static constexpr uint32_t kUin = 700'100;
  static constexpr uint32_t kAppid = 1001;

  EnginePhone(base::Simulation& machine, std::shared_ptr<runtime::SimulatedNetwork> network,
              base::Deployment settings, MakeTransport http)
      : machine_(machine),
        network_(std::move(network)),
        settings_(std::move(settings)),
        http_(std::move(http)) {
    start();
  }
  ~EnginePhone() { stop(); }
  void restart() {
    stop();
    start();
  }

  /// Runs the block on the login queue.
  void run(const base::Block& block) {
    machine_.call(program_, [&] { authexRunQueue().sync(block); });
  }

  /// Starts a step and tells how it has ended.
  std::string step(const std::function<AuthexProtocol::StepResult(AuthexProtocol&)>& start) {
    const size_t before = session->ends.size();
    AuthexProtocol::StepResult result{};
    run([&] { result = start(*engine); });
    if (result != AuthexProtocol::sent) return "not sent " + std::to_string(result);
    const bool ended =
        machine_.runUntil([&] { return session->ends.size() > before; }, std::chrono::minutes(5));
    return ended ? session->ends.back() : "no end";
  }

  /// What the session does before the first step of a login.
  static void begin(AuthexProtocol& engine, uint32_t uin = kUin, uint32_t appid = kAppid) {
    engine.resetProtocol();
    engine.setPkgHeadUin(uin);
    engine.setSrcAppid(appid, 1, appid, 1);
  }
  static AuthexProtocol::StepResult sendPassword(AuthexProtocol& engine, const QString& password) {
    const auto ticket = engine.genTGTGTbyPasswd(AuthexMd5HashBuffer(password.toUtf8()),
                                                engine.pkgHeadUin(), 1, 1, 0);
    return engine.loginWithPasswd(ticket.value(), {}, 1);
  }
  std::string logIn(const QString& password, uint32_t uin = kUin) {
    return step([&](AuthexProtocol& protocol) {
      begin(protocol, uin);
      return sendPassword(protocol, password);
    });
  }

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

  std::shared_ptr<RecordingSession> session;
  std::shared_ptr<AuthexProtocol> engine;

 private:
  void start() {
    program_ = machine_.start("phone");
    machine_.call(program_, [this] {
      network_->join();
      platform::setRootFolder(QString::fromStdString(folder_.path()));
      platform::HttpClient::setSharedTransport(http_());
      base::shared<LoginDeployment>()->set(settings_);
    });
    session = std::make_shared<RecordingSession>();
    run([this] { engine = std::make_shared<AuthexProtocol>(kAuthexClientVersion, 0, 1, session); });
  }
  void stop() {
    run([this] { engine.reset(); });
    machine_.kill(program_);
  }

  base::Simulation& machine_;
  const std::shared_ptr<runtime::SimulatedNetwork> network_;
  const base::Deployment settings_;
  const MakeTransport http_;
  const base::testing::TempFolder folder_;
  base::Simulation::Program program_;
};
