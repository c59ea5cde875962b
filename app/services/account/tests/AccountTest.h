#pragma once

#include "app/common/NotificationNames.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/ZVUserManager.h"
#include "app/testing/AppTest.h"
#include "base/Process.h"
#include "platform/net/CookieJar.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarSDKModel.h"
#include "service/account/CloudCaller.h"

namespace app::testing {

using namespace std::chrono_literals;
using platform::Error;
using Fault = service::AccessFault::Kind;

inline ZVLoginManager& login() {
  return *ZVLoginManager::sharedInstance();
}

inline ZVUserManager& users() {
  return *ZVUserManager::sharedInstance();
}

inline ZelvarSDK& cloudSdk() {
  return *base::shared<ZelvarSDK>();
}

inline QMap<QByteArray, QByteArray> cookies() {
  QMap<QByteArray, QByteArray> byName;
  for (const auto& cookie : platform::CookieJar::shared()->all()) {
    byName.insert(cookie.name(), cookie.value());
  }
  return byName;
}

/// Writes the login notifications of its process down: "in 700100", "failed -703", "out 700100".
class LoginEvents {
 public:
  void writeTo(std::vector<std::string>& events) {
    const auto add = [&events](const QString& event) {
      EXPECT_TRUE(platform::isMainThread());
      events.push_back(event.toStdString());
    };
    observer_.observe(kLoginSuccessedNotification, [add](const auto& note) {
      add("in " + note.value(loginKey(QelLoginInfoType::Uid)).toString());
    });
    observer_.observe(kLoginFailedNotification, [add](const platform::Notification& note) {
      add("failed " + QString::number(note.value(kZVErrorKey).value<Error>().code));
    });
    observer_.observe(kLogoutFinishedNotification, [add](const auto& note) {
      add("out " + note.value(kZVUserIDKey).toString());
    });
  }

 private:
  platform::Observer observer_;
};

/// Keeps the completion of the page that asks for the separate password.
struct Shell : ZVLoginManagerDelegate {
  void doSeparatePwdVerification(std::function<void()> completion) override { pass = completion; }
  std::function<void()> pass;
};

class AccountTest : public ::testing::Test {
 protected:
  using Events = std::vector<std::string>;

  explicit AccountTest(bool signsIn = true)
      : phone(world.addPhone({.signsIn = signsIn, .services = [this] {
                                base::shared<LoginEvents>()->writeTo(events);
                                return ZVServiceManager::Services();
                              }})) {}

  void pass(base::Millis time = 5s) { world.machine.runFor(time); }
  /// Sets the clocks of phone and service forward.
  void skip(base::Millis time) {
    world.machine.setWallMs(world.machine.clock().wallMs() + time.count());
  }
  service::AccessFaults& faults() { return world.home.faults(); }
  ZVLoginState state() {
    return phone.get([] { return login().loginState(); });
  }

  void addSeparatePassword() {
    world.inCloud([](service::CloudCaller& caller) {
      zelvar::PwdAddMsgReq request;
      request.set_pwd("digest");
      caller.ask<zelvar::PwdAddMsgRsp>(11002, request);
    });
  }
  /// The names of the files in the root, or the error's code.
  QStringList root() {
    return std::get<0>(phone.await<QStringList>([](auto done) {
      cloudSdk().fetchDirFileList(
          users().user()->mainkey(),
          [done](auto, ZelvarFileList files, bool finished, auto, Error error) {
            QStringList names;
            for (const auto& file : files) names << file->name();
            if (finished) done(error ? QStringList{QString::number(error.code)} : names);
          });
    }));
  }

  Events events;
  World world;
  Phone& phone;
};

}  // namespace app::testing
