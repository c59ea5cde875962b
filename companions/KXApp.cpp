#include "companions/KXApp.h"

#include "companions/CloudAtHome.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/Pasteboard.h"
#include "platform/foundation/records/Archive.h"
#include "platform/foundation/records/Json.h"
#include "platform/net/HttpClient.h"
#include "sdk/login/facade/quick/QuickLoginLink.h"
#include "sdk/login/facade/quick/QuickLoginPackage.h"
#include "sdk/login/wire/RSAPublicKeyWrapper.h"

namespace companions {
namespace {

using platform::Archive;
using platform::Pasteboard;
using platform::Url;

constexpr auto kLargeData = "com.marvane.mkx.api.apiLargeData";
constexpr auto kLoginScheme = "mkxOpensdkSSoLogin";
const QString kQuickLoginScheme = QuickLoginLink::providerScheme(1);

/// Still escaped.
QString valueOf(const Url& url, const QString& key) {
  for (const QString& pair : url.query().split('&')) {
    if (pair.startsWith(key + '=')) return pair.sliced(key.size() + 1);
  }
  return {};
}

QString textOf(const Url& url, const QString& key) {
  return QString::fromUtf8(QByteArray::fromBase64(valueOf(url, key).toLatin1()));
}

QVariantMap takeDictionary(const QString& type) {
  return Archive::read<>(Pasteboard::general().take(type)).toMap();
}

}  // namespace

KXApp::KXApp()
    : KXApp([](const auto& done) {
        askCloudAtHome("password-ticket", [done](const QByteArray& tickets) {
          const auto user = platform::deployment()->number("home.user");
          done(static_cast<uint64_t>(user), QByteArray::fromBase64(tickets));
        });
      }) {}

KXApp::KXApp(Account account)
    : CompanionApp("KX", {"mkx", "mkxapi", "mkxopensdkapiV2", kLoginScheme, kQuickLoginScheme}),
      account_(std::move(account)) {}

void KXApp::open(const Url& url) {
  if (url.scheme() == kQuickLoginScheme) return handLoginOver(url);
  if (url.scheme() == kLoginScheme) return takeAuthorisation(url);
  if (url.text().startsWith("mkxapi://share/to_fri?")) takeShare(url);
}

void KXApp::takeShare(const Url& url) {
  const bool hasData = valueOf(url, "objectlocation") == "pasteboard";
  const QVariantMap data = hasData ? takeDictionary(kLargeData) : QVariantMap();
  const Request request{
      .action = valueOf(url, "shareType") == "1" ? "分享到 Tovra" : "分享给好友",
      .title = textOf(url, "title"),
      .text = textOf(url, valueOf(url, "file_type") == "text" ? "file_data" : "description"),
      .link = textOf(url, "url"),
      .thumbnail = data["previewimagedata"].toByteArray(),
      .picture = data["file_data"].toByteArray(),
      .url = url};
  decide(request, [caller = valueOf(url, "callback_name")](bool agreed) {
    const QString refusal =
        "-4&error_description=" + QByteArray("the user give up the current operation").toBase64();
    return Url(caller + "://response_from_kx?error=" + (agreed ? "0" : refusal));
  });
}

void KXApp::handLoginOver(const Url& url) {
  const auto asked = QuickLoginLink::parameters(url);
  const auto answerWith = [asked](uint64_t user, const QByteArray& tickets) {
    const QuickLoginPackage package{{{user, asked["appid"].toUInt(), tickets}}, {}};
    const QByteArray cipher =
        RSAPublicKeyWrapper().encryptWithPubKey(asked["key"], package.encode().toBase64());
    return tickets.isEmpty()
               ? QuickLoginLink::cancellation(asked["scheme"])
               : QuickLoginLink::answer(asked["scheme"], QuickLoginLink::requestersKey, cipher);
  };
  decide({.action = "授权登录", .text = signInQuestion(), .url = url},
         [answerWith, account = account_](bool agreed) {
           if (!agreed) return answerWith(0, {});
           account([answerWith](uint64_t user, const QByteArray& tickets) {
             platform::Application::shared()->openUrl(answerWith(user, tickets));
           });
           return Url();
         });
}

/// The token comes from the open platform, so that its calls accept it.
void KXApp::takeAuthorisation(const Url& url) {
  const QString caller = url.path().section('/', 1, 1);
  const QString type = url.lastPathComponent();
  const QVariantMap asked = takeDictionary(type);
  const Request request{.action = "授权登录",
                        .title = asked["app_name"].toString(),
                        .text = asked["scope"].toString(),
                        .url = url};
  const auto granted = [=, this](const platform::HttpResponse& response, const platform::Error&) {
    decide(request, [=](bool agreed) {
      const QVariantMap answer = agreed ? platform::jsonObject(response.body).toVariantMap()
                                        : QVariantMap{{"user_cancelled", "YES"}};
      Pasteboard::general().setData(type, Archive::writeKeyed(answer));
      return Url(caller + "://tzapp/mtovra/0?generalpastboard=1");
    });
  };
  const QString origin = QString::fromStdString(platform::deployment()->text("openplatform.url"));
  platform::HttpClient().fetch({.method = "POST", .url = origin + "/oauth2.0/grant"},
                               weakly(granted));
}

}  // namespace companions
