#include <QString>
#include <mutex>

#include "base/Text.h"
#include "service/access/AccessServer.h"
#include "service/account/Cloud.h"
#include "service/common/Page.h"
#include "service/login/Pending.h"
#include "service/login/SmsOutbox.h"
#include "service/web/Responses.h"
#include "service/web/Services.h"

namespace service {
namespace {

constexpr auto kChatAuthForm = R"(<form data-next="%1"
      onsubmit="location.href = this.dataset.next + encodeURIComponent(this.entry.value); return false">
%2<input name="entry" inputmode="numeric" required><button>%3</button>
</form>
)";

/// A form with one field, whose value is appended to the link.
base::HttpResponse form(const std::string& next, const char* prompt, const char* action) {
  const QString body =
      QString(kChatAuthForm).arg(QString::fromStdString(next).toHtmlEscaped(), prompt, action);
  return html(page("Gabblo登录", body.toStdString()));
}

/// The codes that authorisations wait for. An account stands for its phone.
struct SmsCodes {
  explicit SmsCodes(const std::filesystem::path& file) : outbox(file) {}
  SmsOutbox outbox;
  Pending<SmsCode> waiting;
  std::mutex mutex;
};

base::HttpResponse mobileCheck(const Web::Context& context, const base::HttpRequest& request) {
  const std::string appId = context.deployment.text("chat.appid");
  if (request.query("appid") != appId) return {.status = 400};
  return form(appId + "://wapoauth?m=", "请输入帐号", "下一步");
}

base::HttpResponse smsAuthorize(const Web::Context& context, SmsCodes& codes,
                                const base::HttpRequest& request) {
  const std::string back = context.deployment.text("chat.appid") + "://oauth";
  if (request.query("redirect_uri") != back) return {.status = 400};
  const std::lock_guard lock(codes.mutex);
  const QByteArray token = QByteArray::fromHex(request.query("token").c_str());
  if (token.isEmpty()) {
    const std::string account = request.query("m");
    SmsCode code(QString::fromStdString(account));
    const bool isKnown = context.cloud.hasUser(base::toNumber<uint64_t>(account).value_or(0));
    if (isKnown) codes.outbox.send(code);
    const std::string next = codes.waiting.add(std::move(code)).toHex().toStdString();
    return form(request.target + "&token=" + next + "&sms=", "请输入短信验证码", "确认登录");
  }
  SmsCode* const code = codes.waiting.find(token);
  if (!code || !code->check(QString::fromStdString(request.query("sms")))) {
    const std::string again = request.target.substr(0, request.target.find("&sms="));
    return form(again + "&sms=", "验证码不正确或已失效", "确认登录");
  }
  const uint64_t user = code->phone().toULongLong();
  codes.waiting.remove(token);
  const std::string link = back + "?code=" + context.access.authorise(user) +
                           "&state=" + base::percentEncode(request.query("state"));
  return {302, {{"Location", link}}, ""};
}

void addChatAuthPages(Web& web) {
  const auto codes = std::make_shared<SmsCodes>(web.context().folder / "chat/sms-outbox.txt");
  web.add("/connect/mobilecheck", std::bind_front(mobileCheck, std::cref(web.context())));
  web.add("/connect/smsauthorize",
          [&context = web.context(), codes](const base::HttpRequest& request) {
            return smsAuthorize(context, *codes, request);
          });
}

}  // namespace

const WebService kChatAuthPages{nullptr, addChatAuthPages};

}  // namespace service
