#pragma once

#include <functional>
#include <optional>
#include <source_location>

#include "base/Log.h"
#include "platform/ui/Object.h"
#include "sdk/link/facade/NewQelRegisterSdk.h"

/// The page that drives a registration; told on main.
class RegisterContextDelegate {
 public:
  virtual ~RegisterContextDelegate() = default;
  /// Every refusal ends here; the server's own have the code -1.
  virtual void regFailed(int code, const QString& msg) = 0;
  virtual void regCheck_secc() {}
  virtual void regReqSmsCode_secc() {}
  virtual void regReqSmsCode_needUpSms() {}
  virtual void regReqSmsCode_nextResentTime(uint16_t /*seconds*/) {}
  virtual void regCheckSmsCode_secc() {}
  virtual void regGetAcctount_secc(const QString& /*kxAccount*/, const QString& /*password*/) {}
};

/// Carries one registration from page to page, and hands the login SDK's responses to the page that
/// sent the last request. Main thread; make it with std::make_shared.
class RegisterContext final : public QelRegisterCallBackProtocol,
                              public std::enable_shared_from_this<RegisterContext> {
 public:
  ui::Weak<RegisterContextDelegate> delegate;
  QString phoneNumber;  // as typed
  QString countryCode;

  NewQelRegisterSdk& qelSdk();

  /// For the account check: "86-13800138000".
  QString combinedNumber() const;
  /// For the user: "+86 138 0013 8000".
  QString formattedNumber() const;

  /// The user's text for the result of a request that was not sent.
  static QString errorMessageWithCode(int code);

  void regCheck_secc(bool) override { tell(&Page::regCheck_secc); }
  void regCheck_accountFailed(bool, const QString& msg) override { regFailed(kRefused, msg); }
  void regReqSmsCode_secc(const QString&) override { tell(&Page::regReqSmsCode_secc); }
  void regReqSmsCode_needUpSms(const QString&, const QString&) override {
    tell(&Page::regReqSmsCode_needUpSms);
  }
  void regReqSmsCode_nextResentTime(uint16_t seconds, uint16_t) override {
    tell(&Page::regReqSmsCode_nextResentTime, seconds);
  }
  void regCheckSmsCode_secc() override { tell(&Page::regCheckSmsCode_secc); }
  void regCheckSmsCode_codeFailed(const QString& msg) override { regFailed(kRefused, msg); }
  void regGetAcctount_secc(const QString&, const QString& kxAccount,
                           const QString& password) override {
    tell(&Page::regGetAcctount_secc, kxAccount, password);
  }
  void regGetAcctount_pwdFailed(const QString& msg) override { regFailed(kRefused, msg); }
  void regReqFailed_jumpUrl(const QString& url, const QString& msg) override;
  void regFailed(int code, const QString& msg) override { tell(&Page::regFailed, code, msg); }

 private:
  using Page = RegisterContextDelegate;
  static constexpr int kRefused = -1;

  template <class Event, class... Arguments>
  void tell(Event event, const Arguments&... arguments) {
    if (const auto page = delegate.lock()) std::invoke(event, *page, arguments...);
  }

  std::optional<NewQelRegisterSdk> qelSdk_;
};
