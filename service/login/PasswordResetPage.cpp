#include "service/login/PasswordResetPage.h"

#include <QRegularExpression>

#include "service/common/Page.h"

namespace service {
namespace {

/// The steps take one another's place, so that the browser's way back leads out of the page: to an
/// earlier form it would have to be sent again.
constexpr auto kScript = R"(<script>
  const focusFirst = () =>
      [...document.querySelectorAll('input')].find(input => !input.value)?.focus();
  document.addEventListener('DOMContentLoaded', focusFirst);
  document.addEventListener('submit', event => {
    event.preventDefault();
    const form = event.target;
    form.querySelector('button').disabled = true;  // a second tap would spend the code
    fetch('', {method: 'POST', body: new URLSearchParams(new FormData(form))})
        .then(response => response.text())
        .then(page => { document.documentElement.innerHTML = page; focusFirst(); })
        .catch(() => form.submit());
  });
</script>
)";

constexpr auto kAccountForm =
    R"(</p><form method="post"><input name="account" placeholder="帐号或手机号">
<button>发送验证码</button></form>)";
constexpr auto kNewPasswordField =
    R"(<input name="password" type="password" placeholder="新密码" autocomplete="new-password">)";
constexpr auto kPasswordRule = "密码须为6到16个字符，不能是9位以下纯数字。";

/// Clients ask the same of a new account's password.
bool isGood(const QString& password) {
  static const QRegularExpression fewDigits("\\A[0-9]{0,9}\\z");
  return LoginAccounts::takesPassword(password.size()) && !fewDigits.match(password).hasMatch();
}

QString formValue(const base::HttpRequest& request, std::string_view name) {
  base::HttpRequest asQuery;
  asQuery.target = '?' + request.body;
  std::ranges::replace(asQuery.target, '+', ' ');  // a real one comes as %2B
  return QString::fromStdString(asQuery.query(name));
}

}  // namespace

struct PasswordResetPage::Texts {
  const char* title;
  const char* purpose;
  const char* fields;
  const char* button;
  const char* done;
};

const PasswordResetPage::Texts& PasswordResetPage::texts() const {
  static constexpr Texts kAccount{
      .title = "重置密码",
      .purpose = "验证帐号绑定的手机后，可以设置新密码。",
      .fields = kNewPasswordField,
      .button = "设置新密码",
      .done = "新密码已设置，所有设备都需要重新登录。请返回Zelvar登录。",
  };
  static constexpr Texts kSeparate{
      .title = "重置独立密码",
      .purpose = "验证帐号绑定的手机后，独立密码将被清除。",
      .fields = "",
      .button = "清除独立密码",
      .done = "独立密码已清除。请返回Zelvar。",
  };
  return password_ == Password::ofAccount ? kAccount : kSeparate;
}

base::HttpResponse PasswordResetPage::answer(const base::HttpRequest& request) {
  const QString account = formValue(request, "account").trimmed();
  const QByteArray token = QByteArray::fromHex(formValue(request, "token").toLatin1());
  std::string content;
  if (!token.isEmpty()) {
    content = reset(token, formValue(request, "code").trimmed(), formValue(request, "password"));
  } else if (account.isEmpty()) {
    content = std::string("<p>") + texts().purpose + kAccountForm;
  } else {
    content = sendCode(account);
  }
  return {200,
          {{"Content-Type", "text/html; charset=utf-8"}, {"Cache-Control", "no-store"}},
          page(texts().title, kScript + content)};
}

std::string PasswordResetPage::codeForm(const std::string& notice, const QByteArray& token,
                                        const QString& typedCode) const {
  const bool isNumber = std::ranges::all_of(typedCode, [](QChar each) { return each.isDigit(); });
  return "<p>" + notice + R"(</p>
<form method="post"><input type="hidden" name="token" value=")" +
         token.toHex().toStdString() + R"(">
<input name="code" placeholder="短信验证码" inputmode="numeric" autocomplete="off" value=")" +
         (isNumber ? typedCode.toStdString() : "") + "\">" + texts().fields + "<button>" +
         texts().button + R"(</button></form><a href="">重新获取验证码</a>)";
}

/// The page is the same whether there is such an account or not.
std::string PasswordResetPage::sendCode(const QString& accountText) {
  auto account = accounts_.find(accountText.toUInt());
  if (!account) account = accounts_.findNamed(accountText);
  QByteArray token = AuthexRandStr(kAuthexKeySize);
  if (account) {
    Reset reset{account->uin, SmsCode(account->phone)};
    if (outbox_.send(reset.code)) token = resets_.add(std::move(reset));
  }
  return codeForm("如果该帐号绑定了手机，验证码已通过短信发出。", token);
}

std::string PasswordResetPage::reset(const QByteArray& token, const QString& digits,
                                     const QString& newPassword) {
  const bool setsNew = password_ == Password::ofAccount;
  if (setsNew && !isGood(newPassword)) {
    return codeForm(kPasswordRule, token, digits);
  }
  Reset* const reset = resets_.find(token);
  if (!reset || !reset->code.check(digits)) return codeForm("验证码错误或已失效。", token);
  if (setsNew) {
    accounts_.resetPassword(reset->uin, newPassword.toUtf8());
  } else {
    cloud_.removeSeparatePassword(reset->uin);
  }
  resets_.remove(token);
  return std::string("<p>") + texts().done + "</p>";
}

}  // namespace service
