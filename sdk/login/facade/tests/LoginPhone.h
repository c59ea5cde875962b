#pragma once

#include "base/testing/QuietLog.h"
#include "platform/foundation/files/Folders.h"
#include "sdk/login/facade/testing/RecordingHost.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "service/login/LoginServer.h"
#include "service/simulated/SimulatedHome.h"

using namespace std::chrono_literals;

constexpr uint32_t kUin = 800'200;
constexpr uint32_t kAppid = 1001;
inline const QString kAccount = QString::number(kUin);
inline const QString kName = "ann@example.org";
inline const QString kPhoneNo = "13900001111";
inline const QString kPassword = "tiger-Lily-88";

/// A simulated machine with the cloud at home on it, which knows one user.
struct LoginWorld {
  explicit LoginWorld(uint64_t seed = 1) : machine(seed) {
    home.run([&] {
      server().addAccount({.uin = kUin, .name = kName, .phone = kPhoneNo, .nickname = "小林"},
                          kPassword);
    });
  }
  service::LoginServer& server() { return home.login(); }
  void changeAccount(const std::function<void(service::LoginAccount&)>& edit) {
    service::LoginAccount account = server().account(kUin).value();
    edit(account);
    server().updateAccount(account);
  }

  base::testing::QuietLog quiet;
  base::Simulation machine;
  std::shared_ptr<runtime::SimulatedNetwork> network = runtime::SimulatedNetwork::make();
  service::SimulatedHome home{machine, network};
};

/// An app of that machine with the login SDK in it, which logs all that it can.
class LoginPhone {
 public:
  explicit LoginPhone(LoginWorld& world,
                      base::Deployment given = service::SimulatedHome::deployment())
      : settings(std::move(given)), world_(world) {
    start();
  }
  ~LoginPhone() { kill(); }
  /// Kills the app where it stands.
  void restart() {
    kill();
    start();
  }

  void run(const base::Block& block) { world_.machine.call(program_, block); }
  void post(const base::Block& block) { world_.machine.post(program_, block); }
  auto get(const auto& question) {
    decltype(question()) answer{};
    run([&] { answer = question(); });
    return answer;
  }
  /// An object of the SDK that goes with the app.
  template <class T>
  T& make(const auto&... arguments) {
    const auto object = get([&] { return std::make_shared<T>(arguments..., host); });
    objects_.push_back(object);
    return *object;
  }

  /// Makes a request and gives what the host hears next, or what the request has answered at once.
  std::string ask(const std::function<int()>& request) {
    const size_t before = host->events.size();
    if (const int result = get(request); result != 0) return "refused " + std::to_string(result);
    const bool heard = world_.machine.runUntil([&] { return host->events.size() > before; }, 5min);
    return heard ? host->events.at(before) : "nothing";
  }
  int startLogin(const QVariant& password = kPassword, const QString& account = kAccount,
                 uint32_t sigBitmap = 0, AuthexSdk_v2::NewTag tag = {}) {
    const int flag = password.isValid() ? AuthexLoginFlag::text : AuthexLoginFlag::remembered;
    return sdk->getUserSigAndBasicInfoByLogin_v2(account, kAppid, sigBitmap, {}, password, flag,
                                                 host, tag);
  }
  /// An invalid password stands for the remembered one.
  std::string logIn(const QVariant& password = kPassword, const QString& account = kAccount,
                    uint32_t sigBitmap = 0) {
    return ask([&] { return startLogin(password, account, sigBitmap); });
  }
  std::string exchange(uint32_t appid = kAppid) {
    return ask(
        [&] { return sdk->getUserSigAndBasicInfoByExchage_v2(kAccount, 0, appid, 0, {}, host); });
  }
  /// Empty when it is not stored.
  MemSig ticket(uint32_t type, uint32_t appid = kAppid) {
    return get([&] { return sdk->getMemUserSig_v2(kAccount, appid, type).value(0); });
  }
  QString root() const { return QString::fromStdString(folder_.path()); }

  base::Deployment settings;
  const std::shared_ptr<RecordingHost> host = std::make_shared<RecordingHost>();
  std::shared_ptr<AuthexSdk_v2> sdk;

 private:
  void start() {
    program_ = world_.machine.start("phone");
    run([this] {
      world_.network->join();
      platform::setRootFolder(root());
      platform::HttpClient::setSharedTransport(world_.home.downloads(0));
      base::shared<LoginDeployment>()->set(settings);
      sdk = AuthexSdk_v2::initWithBasicInfo_v2("1.0.0.0", host);
      sdk->setLogLevel(4);
    });
  }
  void kill() {
    world_.machine.kill(program_);
    objects_.clear();
    sdk.reset();
  }

  LoginWorld& world_;
  const base::testing::TempFolder folder_;
  base::Simulation::Program program_;
  std::vector<std::shared_ptr<void>> objects_;
};

class LoginFixture : public ::testing::Test {
 protected:
  LoginWorld world;
  LoginPhone phone{world};
  const std::shared_ptr<RecordingHost> host = phone.host;
};
