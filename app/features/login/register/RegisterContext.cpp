#include "app/features/login/register/RegisterContext.h"

#include <QRegularExpression>

#include "app/common/LogModules.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/queues/Queue.h"

NewQelRegisterSdk& RegisterContext::qelSdk() {
  if (!qelSdk_) {
    qelSdk_.emplace(static_cast<uint32_t>(platform::deployment()->number("login.appid")),
                    weak_from_this());
  }
  return *qelSdk_;
}

QString RegisterContext::combinedNumber() const {
  const qsizetype start = countryCode.indexOf(QRegularExpression("[1-9]"));
  return start < 0 ? phoneNumber : countryCode.mid(start) + '-' + phoneNumber;
}

QString RegisterContext::formattedNumber() const {
  QString groups = phoneNumber;
  if (groups.size() == 8) {
    groups.insert(4, ' ');
  } else if (groups.size() > 8) {
    groups.insert(7, ' ').insert(3, ' ');
  }
  return '+' + countryCode + ' ' + groups;
}

QString RegisterContext::errorMessageWithCode(int code) {
  static const QHash<int, QString> texts{
      {0, "成功"}, {6, "状态错误"}, {16, "server错误"}, {17, "SDK错误"}, {18, "参数错误"}};
  return texts.value(code, "网络断开，请检查网络后重试");
}

void RegisterContext::regReqFailed_jumpUrl(const QString& url, const QString& msg) {
  platform::logError(kModuleRegister, QStringLiteral("注册失败|url=%1, error=%2").arg(url, msg));
  if (!url.isEmpty()) {
    platform::Queue::main().after(0.1, [url] {
      platform::UrlOpener& opener = platform::Application::shared()->urlOpener();
      const bool isComplete = url.startsWith("http") || opener.canOpen(platform::Url(url));
      opener.open(platform::Url(isComplete ? url : "http://" + url));
    });
  }
  regFailed(kRefused, msg);
}
