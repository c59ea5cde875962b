#include "sdk/openplatform/auth/OpenApi.h"

#include "base/Process.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/Pasteboard.h"
#include "platform/foundation/records/Archive.h"
#include "platform/foundation/text/Dates.h"
#include "sdk/openplatform/common/Endpoints.h"
#include "sdk/openplatform/common/MWOError.h"
#include "sdk/openplatform/common/MwApiTool.h"

using namespace openplatform;
using platform::Archive;
using platform::Pasteboard;
using Outcome = LoginResult::Outcome;

namespace {

constexpr auto kNamedType = "tzappDataType";
constexpr int kDefaultLifeSeconds = 30 * 24 * 3600;
constexpr int kYearsOfNoExpiry = 1000;

// Each generation of an app has added a scheme; the oldest first.
constexpr std::array kKXGenerations{"mkx",    "mkxOpensdkSSoLogin", "mkxopensdkapiV2",
                                    "mkxwpa", "mkxopensdkapiV3",    "authexmkx2"};
constexpr std::array kTovraGenerations{"mtovra", "mtovraopensdk", "mtovraopensdkapi",
                                       "mtovraopensdkapi19", "mtovraopensdkapiV2"};

bool isOwned(const QString& scheme) {
  return canOpen(scheme + "://tzapp");
}

int generationOf(std::span<const char* const> schemes) {
  size_t generation = schemes.size();
  while (generation > 0 && !isOwned(schemes[generation - 1])) --generation;
  return static_cast<int>(generation);
}

QString generalType(const QString& appId) {
  return "com.marvane." + ownScheme(appId);
}

QDateTime expiryOf(const QVariant& expiresIn) {
  if (!expiresIn.isValid()) return platform::now().addSecs(kDefaultLifeSeconds);
  const int seconds = expiresIn.toInt();
  return seconds == 0 ? platform::now().addYears(kYearsOfNoExpiry)
                      : platform::now().addSecs(seconds);
}

LoginResult resultOf(QVariantMap answer) {
  if (answer.take("user_cancelled") == "YES") return {Outcome::cancelled};
  const auto take = [&](const char* key) {
    return platform::FieldValue<QString>::fromVariant(answer.take(key));
  };
  const LoginResult result{Outcome::granted,   take("access_token"),
                           take("openid"),     expiryOf(answer.take("expires_in")),
                           take("encrytoken"), answer};
  return result.accessToken.isEmpty() ? LoginResult{Outcome::failed} : result;
}

}  // namespace

OpenApi& OpenApi::instance() {
  return *base::shared<OpenApi>();
}

int OpenApi::kxVersion() {
  return generationOf(kKXGenerations);
}

int OpenApi::tovraVersion() {
  return generationOf(kTovraGenerations);
}

bool OpenApi::isTovraInstalled() {
  return isOwned("mtovraopensdk") || isOwned("mtovraopensdkapi");
}

void OpenApi::registerApp(const QString& appId, ui::Weak<MarvaneSessionDelegate> delegate) {
  appId_ = appId;
  delegate_ = delegate;
}

void OpenApi::clearParam() {
  delegate_ = nullptr;
  commands_.clear();
  forgetRequest();
}

bool OpenApi::refuse(const QString& reason) {
  MWOError::setLastOAuthError(0, reason);
  return false;
}

bool OpenApi::authorizeWithPermission(const QStringList& permissions, LoginEnded ended) {
  forgetRequest();
  if (kxVersion() < 2) return refuse("kxversion < kKXVersion4_0");
  if (!isOwned("mkxopensdkapiV2")) return refuse("kxversion not suport opensdkapiV2");
  const QString appName = MwApiTool::getAppDisplayName();
  const QString bundleId = platform::Bundle::main()->text("CFBundleIdentifier");
  if (!delegate_ || appId_.isEmpty() || appName.isEmpty() || bundleId.isEmpty()) {
    return refuse("authorizeWithPermission failed");
  }
  Fields request = MwApiTool::SDKInfo();
  request.insert({{"scope", permissions.join(',')},
                  {"app_id", appId_},
                  {"client_id", appId_},
                  {"app_name", appName},
                  {"response_type", "token"},
                  {"bundleid", bundleId}});
  if (!send("mkxOpensdkSSoLogin://SSoLogin", {}, true, variantsOf(request))) {
    return refuse("openKXWithCommand failed");
  }
  ended_ = std::move(ended);
  return true;
}

bool OpenApi::sendCommandToTovra(const QString& command, const QVariantMap& params) {
  const bool isSent = tovraVersion() > 2 && send("mtovraopensdkapi://tzapp", '/' + command,
                                                 isOwned("mtovraopensdkapiV2"), params);
  if (isSent) commands_.insert(command);
  return isSent;
}

bool OpenApi::openTovra() const {
  return isTovraInstalled() && open("mtovraopensdk://tzapp/" + ownScheme(appId_) + '/');
}

bool OpenApi::send(const QString& base, const QString& suffix, bool onGeneral,
                   const QVariantMap& request) {
  if (!MwApiTool::isRegistSchemeInfoPlistFile(ownScheme(appId_)) || !canOpen(base)) return false;
  if (!pasteboardName_.isNull()) Pasteboard(std::exchange(pasteboardName_, {})).remove();
  const Pasteboard board = onGeneral ? Pasteboard::general() : Pasteboard::withUniqueName();
  if (!onGeneral) pasteboardName_ = board.name();
  const QString type = onGeneral ? generalType(appId_) : kNamedType;
  const QString url = QString("%1/%2/%3%4?generalpastboard=%5")
                          .arg(base, ownScheme(appId_), onGeneral ? type : board.name(), suffix,
                               onGeneral ? "1" : "0");
  return board.setData(type, Archive::writeKeyed(request)) && open(escapeWholeUrl(url));
}

bool OpenApi::canHandleOpenURL(const platform::Url& url) const {
  const bool isAnswer = url.scheme() == ownScheme(appId_) && url.host() == "tzapp";
  return isAnswer || MarvaneApiInterface::canOpenURL(url);
}

bool OpenApi::handleOpenURL(const platform::Url& url) {
  const auto delegate = delegate_.lock();
  if (MarvaneApiInterface::canOpenURL(url)) {
    return MarvaneApiInterface::handleOpenURL(url, delegate.get());
  }
  const QStringList segments = url.path().split('/', Qt::SkipEmptyParts);
  if (!canHandleOpenURL(url) || segments.size() != 2) return false;
  const bool onGeneral = parseQuery(url.query(), kStrictQuery)["generalpastboard"] == "1";
  const QString& command = segments[1];
  if (command == "0") takeAuthorisation(onGeneral);
  if (!commands_.remove(command) || !delegate) return true;

  const QByteArray data =
      takeAnswer(onGeneral).value_or(QVariantMap())["response_data"].toByteArray();
  if (const auto response = Archive::readRecord<APIResponse>(data)) {
    delegate->deliver(command == kShare ? "SendStory" : command, *response);
  }
  return true;
}

std::optional<QVariantMap> OpenApi::takeAnswer(bool onGeneral) {
  QByteArray bytes;
  if (onGeneral) {
    bytes = Pasteboard::general().take(generalType(appId_));
  } else if (!pasteboardName_.isNull()) {
    const Pasteboard board(std::exchange(pasteboardName_, {}));
    bytes = board.data(kNamedType);
    board.remove();
  }
  const QVariant answer = bytes.isNull() ? QVariant() : Archive::read<>(bytes);
  return answer.typeId() == QMetaType::QVariantMap ? std::optional(answer.toMap()) : std::nullopt;
}

void OpenApi::takeAuthorisation(bool onGeneral) {
  const LoginEnded ended = std::exchange(ended_, {});
  if (!ended) return;
  const auto answer = takeAnswer(onGeneral);
  ended(answer ? resultOf(*answer) : LoginResult{onGeneral ? Outcome::failed : Outcome::cancelled});
}
