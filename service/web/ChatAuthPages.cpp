#include <QString>
#include <mutex>

#include "base/Clock.h"
#include "base/Files.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "service/access/AccessServer.h"
#include "service/account/Cloud.h"
#include "service/common/Page.h"
#include "service/web/Responses.h"
#include "service/web/Services.h"

namespace service {
namespace {

constexpr int64_t kCodeLifeSeconds = 600;
constexpr int kMostAttempts = 5;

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

/// The one code of each account that is out. Any thread.
class SmsCodes {
 public:
  explicit SmsCodes(std::filesystem::path outbox) : outbox_(std::move(outbox)) {}

  /// While a code is valid it only passes to the newer authorisation: asking again buys no
  /// attempts.
  void send(uint64_t user, const std::string& uid) {
    const std::lock_guard lock(mutex_);
    Code& code = codes_[user];
    if (code.expiry <= base::clock().wallSeconds()) {
      code = {.digits = std::to_string(100'000 + base::random().below(900'000)),
              .expiry = base::clock().wallSeconds() + kCodeLifeSeconds};
    }
    code.uid = uid;
    if (!base::replaceFile(outbox_, std::to_string(user) + ' ' + code.digits + '\n')) {
      throw std::runtime_error("cannot write " + outbox_.string());
    }
  }

  bool redeem(uint64_t user, const std::string& uid, const std::string& digits) {
    const std::lock_guard lock(mutex_);
    const auto found = codes_.find(user);
    if (found == codes_.end()) return false;
    Code& code = found->second;
    if (code.attempts >= kMostAttempts || code.expiry <= base::clock().wallSeconds()) return false;
    ++code.attempts;
    if (code.uid != uid || code.digits != digits) return false;
    codes_.erase(found);
    return true;
  }

 private:
  struct Code {
    std::string digits;
    int64_t expiry = 0;
    /// Of the authorisation that asked for it.
    std::string uid;
    int attempts = 0;
  };

  const std::filesystem::path outbox_;
  std::mutex mutex_;
  std::map<uint64_t, Code> codes_;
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
  const uint64_t user = base::toNumber<uint64_t>(request.query("m")).value_or(0);
  const std::string entered = request.query("sms");
  const std::string next = request.target.substr(0, request.target.find("&sms=")) + "&sms=";
  if (entered.empty()) {
    if (context.cloud.hasUser(user)) codes.send(user, request.query("uid"));
    return form(next, "请输入短信验证码", "确认登录");
  }
  if (!codes.redeem(user, request.query("uid"), entered)) {
    return form(next, "验证码不正确或已失效", "确认登录");
  }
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
