#include "service/login/PasswordResetPage.h"

namespace service {
namespace {

/// The steps take one another's place, so that the browser's way back leads out of the page: to an
/// earlier form it would have to be sent again.
constexpr auto kHead = R"(<!doctype html>
<meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>重置独立密码</title>
<style>
  body { font: 15px/1.5 sans-serif; color: #22272f; background: #f1f3f6; max-width: 26em;
         margin: 20px auto; padding: 0 15px }
  input, button { font: inherit; box-sizing: border-box; width: 100%; height: 44px;
                  margin-bottom: 10px; border-radius: 5px }
  input { padding: 0 12px; border: 1px solid #dee5ec }
  button { color: #fff; background: #367be7; border: 0; font-weight: bold }
  a { color: #367be7; text-decoration: none }
</style>
<script>
  document.addEventListener('submit', event => {
    event.preventDefault();
    const form = event.target;
    fetch('', {method: 'POST', body: new URLSearchParams(new FormData(form))})
        .then(response => response.text())
        .then(page => { document.documentElement.innerHTML = page; })
        .catch(() => form.submit());
  });
</script>
)";

constexpr auto kAccountForm = R"(<p>验证帐号绑定的手机后，独立密码将被清除。</p>
<form method="post"><input name="account" placeholder="帐号或手机号" required>
<button>发送验证码</button></form>)";

constexpr auto kDone = "<p>独立密码已清除。请返回Zelvar；如果正在登录，请重新登录。</p>";

std::string codeForm(const std::string& notice, const QByteArray& token) {
  return "<p>" + notice + R"(</p>
<form method="post"><input type="hidden" name="token" value=")" +
         token.toHex().toStdString() + R"(">
<input name="code" placeholder="短信验证码" inputmode="numeric" autocomplete="off" required>
<button>清除独立密码</button></form><a href="">重新获取验证码</a>)";
}

QString formValue(const base::HttpRequest& request, std::string_view name) {
  base::HttpRequest asQuery;
  asQuery.target = '?' + request.body;
  return QString::fromStdString(asQuery.query(name)).trimmed();
}

}  // namespace

base::HttpResponse PasswordResetPage::answer(const base::HttpRequest& request) {
  const QString account = formValue(request, "account");
  const QByteArray token = QByteArray::fromHex(formValue(request, "token").toLatin1());
  const std::string content = !token.isEmpty()     ? checkCode(token, formValue(request, "code"))
                              : !account.isEmpty() ? sendCode(account)
                                                   : kAccountForm;
  return {200,
          {{"Content-Type", "text/html; charset=utf-8"}, {"Cache-Control", "no-store"}},
          kHead + content};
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

std::string PasswordResetPage::checkCode(const QByteArray& token, const QString& digits) {
  Reset* const reset = resets_.find(token);
  if (!reset || !reset->code.check(digits)) return codeForm("验证码错误或已失效。", token);
  cloud_.removeSeparatePassword(reset->uin);
  resets_.remove(token);
  return kDone;
}

}  // namespace service
