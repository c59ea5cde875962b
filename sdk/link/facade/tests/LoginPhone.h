#pragma once

#include <gtest/gtest.h>

#include "base/testing/QuietLog.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/files/Folders.h"
#include "platform/net/NetworkFacts.h"
#include "sdk/link/facade/QelSDK.h"
#include "sdk/link/facade/login/QelAuthexManagerImpl.h"
#include "sdk/link/log/QelLogger.h"
#include "service/login/LoginServer.h"
#include "service/simulated/SimulatedHome.h"

namespace qel::testing {

using namespace std::chrono_literals;
using Key = QelLoginInfoType;

/// What the app hears of one login.
struct LoginEvents final : QelAuthexResultDelegate {
  void loginSucceed(QelLoginType, const QelLoginDictionary& given) override {
    events.push_back("in");
    info = given;
  }
  void loginFailed(const QelErrorDictionary& why, const QelLoginDictionary& given) override {
    events.push_back("failed " + std::to_string(why["sdkcode"].toInt()));
    error = why;
    info = given;
  }
  void needVerifyCode(const QByteArray&, const QString&) override { events.push_back("picture"); }
  void logoutSuccess() override { events.push_back("out"); }
  void logoutFail(const QelErrorDictionary&) override { events.push_back("out"); }

  std::vector<std::string> events;
  QelLoginDictionary info;
  QelErrorDictionary error;
};

/// The link's facade in a simulated phone, in front of the cloud at home.
class LoginPhone {
 public:
  explicit LoginPhone(uint64_t seed = 1) : machine(seed) { start(); }
  ~LoginPhone() { machine.kill(program_); }

  void restart() {
    machine.kill(program_);
    start();
  }
  void run(const base::Block& block) { machine.call(program_, block); }
  /// These two inside run().
  static QelSDK& sdk() { return base::shared<App>()->sdk; }
  static QelAuthexManagerImpl& driver() {
    return dynamic_cast<QelAuthexManagerImpl&>(*sdk().loginManager());
  }

  std::shared_ptr<LoginEvents> beginLogin(const QelLoginDictionary& info) {
    const auto events = std::make_shared<LoginEvents>();
    run([&] { sdk().loginManager()->loginWithInfo(info, events); });
    return events;
  }
  std::shared_ptr<LoginEvents> beginLogin(const QString& account, const QString& password) {
    return beginLogin({{loginKey(Key::Account), account},
                       {loginKey(Key::Password), password},
                       {loginKey(Key::ForceVerifyPwd), !password.isEmpty()}});
  }
  /// The next thing that the app hears.
  std::string next(const std::shared_ptr<LoginEvents>& login, size_t heard = 0) {
    machine.runUntil([&] { return login->events.size() > heard; }, 5min);
    return login->events.size() > heard ? login->events[heard] : "nothing";
  }
  std::string logIn() { return next(beginLogin(user, home.password())); }
  int resume(const QString& account) {
    int result = 0;
    run([&] { result = sdk().loginManager()->autoLoginWithAccount(account); });
    return result;
  }
  QelLoginState stateOf(const QString& account) {
    QelLoginState state{};
    run([&] { state = sdk().loginManager()->getUserLoginState(account); });
    return state;
  }
  QVariant info(Key key) {
    QVariant value;
    run([&] { value = sdk().loginManager()->getLoginInfo(key); });
    return value;
  }

  /// The account in which the server runs a business request; 0 when it is not answered.
  uint64_t userOfARequest() {
    const auto result = std::make_shared<std::optional<QByteArray>>();
    run([&] {
      sdk().sendRequest("who", "qeltest/echo", 30, [=](auto& end) { *result = end.data; });
    });
    machine.runUntil([&] { return result->has_value(); }, 1min);
    if (*result != "who") return 0;
    uint64_t seen = 0;
    for (const auto& request : home.faults().requests()) {
      if (request.body == "who") seen = request.user;
    }
    return seen;
  }

  void setOnline(bool online) {
    using Answer = runtime::SimulatedNetwork::Answer;
    isOnline_ = online;
    network->setConditions({online ? Answer::accept : Answer::offline, 20ms});
    if (!online) network->cut();
    run([this] { tellNetwork(); });
  }
  size_t posted(const char* name) const { return static_cast<size_t>(notifications_.count(name)); }

  const base::testing::QuietLog quiet;
  const base::testing::TempFolder folder;
  base::Simulation machine;
  const std::shared_ptr<runtime::SimulatedNetwork> network = runtime::SimulatedNetwork::make();
  service::SimulatedHome home{machine, network};
  const QString user = QString::number(service::SimulatedHome::kUser);

 private:
  /// Ends with the phone's process.
  struct App {
    QelSDK sdk;
    platform::Observer observer;
  };

  void start() {
    program_ = machine.start("phone");
    run([this] {
      network->join();
      platform::setRootFolder(QString::fromStdString(folder.path()));
      platform::setDeployment(home.deployment());
      platform::HttpClient::setSharedTransport(home.downloads(0));
      tellNetwork();
      base::shared<App>()->observer.observe({},
                                            [this](auto& note) { notifications_ << note.name; });
      QelLogger::getInstance()->setPrinting(std::getenv("ZELVAR_LOUD") != nullptr);
      sdk().setAppInfo({.appId = 1000, .appVersion = "5.0", .appType = 1});
      sdk().setLoginType(QelLoginType::Authex);
    });
  }
  void tellNetwork() const {
    using Facts = platform::NetworkFacts;
    Facts::set({.status = isOnline_ ? Facts::wifi : Facts::none});
  }

  base::Simulation::Program program_;
  bool isOnline_ = true;
  QStringList notifications_;
};

}  // namespace qel::testing
