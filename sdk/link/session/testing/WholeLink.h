#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "base/Deployment.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelReports.h"
#include "sdk/link/login/QelLoginManager.h"
#include "sdk/link/request/QelTransferRequest.h"
#include "sdk/link/session/QelSessionManager.h"
#include "sdk/link/session/testing/FakePhone.h"

/// How one business request has ended, and how often.
struct Outcome : QelTransferCallback {
  int answers = 0;
  int failures = 0;
  std::string data;
  QelErrorInfos error;

  void didReceviedData(const QelDataPtr& piece, const QelErrorInfos& info) override {
    data += piece->data;
    error = info;
    if (!piece->isTlvMode || piece->isFinish) ++answers;
  }
  void didSendDataFail(int64_t, const QelErrorInfos& info) override {
    error = info;
    ++failures;
  }
  void didRequestTimeout() override { ++failures; }
  int ends() const { return answers + failures; }
};

/// How a sign-in has ended.
struct LoginOutcome : QelLoginCallback {
  int successes = 0;
  int failures = 0;
  int logouts = 0;
  QelErrorInfos error;
  QelLoginInfo info;
  std::vector<std::string> relogins;

  void loginSucceed(QelLoginType, const QelLoginInfo& given) override {
    ++successes;
    info = given;
  }
  void loginFail(const QelErrorInfos& given, const QelLoginInfo&) override {
    ++failures;
    error = given;
  }
  void logoutSucceed() override { ++logouts; }
  void logoutFail(const QelErrorInfos& given) override {
    ++logouts;
    error = given;
  }
  void needReLogin(const std::string& message) override { relogins.push_back(message); }
};

struct Reports final : QelReports {
  std::vector<QelReport> all;
  void reportData(const QelReport& report) override { all.push_back(report); }
  void reportAllData(const QelReport& report) override { all.push_back(report); }
  void reportLocalData() override {}
};

/// The link as the application has it, without its facade. Make and destroy it inside a program.
class WholeLink {
 public:
  WholeLink(std::shared_ptr<FakePhone> phone, const std::filesystem::path& folder,
            const base::Deployment& deployment);
  ~WholeLink();

  /// Signs in by an authorisation of the chat app.
  std::shared_ptr<LoginOutcome> signIn(const std::string& code);
  /// Takes up the account of an earlier start.
  void signInAgain(const std::string& uin);
  template <class Manager>
  std::shared_ptr<Manager> useLogin(QelLoginType type) {
    const auto login = std::make_shared<Manager>(&context);
    login->loginType = type;
    login->init();
    context.setLogin(login);
    loginManager = login;
    return login;
  }

  std::shared_ptr<Outcome> ask(const std::string& command, const std::string& data,
                               base::Millis timeout = std::chrono::seconds(30), int retries = 1);
  /// "networkstatus" and "apn" as the phone tells them; the change is announced.
  void setNetwork(const std::string& status, const std::string& apn, const std::string& bssid);
  void onTask(const std::function<void()>& step);

  QelContext context;
  const std::shared_ptr<FakePhone> phone;
  const std::shared_ptr<Reports> reports = std::make_shared<Reports>();
  std::shared_ptr<QelSessionManager> sessions;
  std::shared_ptr<QelLoginManager> loginManager;

 private:
  std::shared_ptr<LoginOutcome> listener_;
};
