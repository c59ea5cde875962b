#include "base/Process.h"
#include "platform/events/Application.h"
#include "sdk/login/facade/AuthexSdk_v2.h"
#include "sdk/login/facade/core/AuthexSdk.h"
#include "sdk/login/facade/quick/QuickLoginRequester.h"
#include "sdk/login/store/LoginQueue.h"
#include "sdk/login/store/SharedAccountList.h"
#include "sdk/login/store/log/AuthexLog.h"

// Both sides of the quick login, and the list of accounts that the apps share.

namespace {

constexpr uint32_t kLowestAccountNumber = 10'000;

enum DeleteResult {
  noAccountGiven = -4302,
  unknownName = -4318,
  numberTooLow = -4323,
  listUnusable = -4349,
};

enum BlurcoItem : uint16_t { blurcoResult = 1, blurcoUser = 2 };

platform::UrlOpener& urlOpener() {
  return platform::Application::shared()->urlOpener();
}

AuthexTlv_0x148 application(const QString& bundleId, const LoginRequest& request,
                            uint32_t sdkVersion, const QString& appVersion) {
  AuthexTlv_0x148 record;
  record.sAppName = record.sAppSig = bundleId;
  record.dwSSOVer = sdkVersion;
  record.dwAppId = request.appid;
  record.dwSubAppId = request.subAppid;
  record.sAppVer = appVersion;
  return record;
}

int provide(AuthexSdk& core, const LoginRequest& request, const AuthexSdk::Requester& requester,
            const AuthexSdk::Delegate& delegate, int64_t* tag) {
  if (!delegate || !QuickLoginLink::isAppScheme(requester.scheme)) {
    authexError("quick login param is nil");
    return AuthexResult::refused;
  }
  if (!core.context.platform->config.uinOfAccount(request.account)) {
    authexError("quick login uinStr is nil");
    return AuthexResult::refused;
  }
  return onLoginQueue([&] { return core.quickLoginStart(request, requester, delegate, tag); });
}

}  // namespace

bool AuthexSdk_v2::canQuickLogin_v2(const QString& ownScheme) {
  return urlOpener().canOpen(platform::Url(ownScheme + "://")) &&
         urlOpener().canOpen(platform::Url(QuickLoginLink::providerScheme(1) + "://"));
}

bool AuthexSdk_v2::quickLogin_v2(uint32_t appid, uint32_t subAppid, const QString& ownScheme,
                                 int useApp) {
  const platform::Url request = onLoginQueue([&] {
    return QuickLoginRequester(*platform_).makeRequest(appid, subAppid, ownScheme, useApp);
  });
  if (!request.isValid()) return false;
  if (urlOpener().open(request)) return true;
  // Nobody has been asked, so nobody may answer.
  QuickLoginRequester(*platform_).setRequestOpen(false);
  return false;
}

AuthexSdk_v2::QuickLoginResult AuthexSdk_v2::quickLoginResult_v2(const platform::Url& answer,
                                                                 bool userAgreed) {
  return onLoginQueue(
      [&] { return QuickLoginRequester(*platform_).takeResponse(answer, userAgreed); });
}

int AuthexSdk_v2::quickLoginStart_v2(const platform::Url& link, const QString& account,
                                     const QString& sourceApplication, const Delegate& delegate,
                                     int64_t* tag) {
  authexInfo("quickLoginStart, url=%@, uin=%@, source:%@", link.text(), account, sourceApplication);
  const auto values = QuickLoginLink::parameters(link);
  const LoginRequest request{.account = account.trimmed(),
                             .appid = values["appid"].toUInt(),
                             .subAppid = values["subappid"].toUInt(),
                             .byAppid = kMessengerAppid,
                             .bySubAppid = core_->context.subAppid};
  const uint32_t sdkVersion =
      values["ssover"].isEmpty() ? LoginDevice::authexBigVer : values["ssover"].toUInt();
  return provide(*core_, request,
                 {values["scheme"], QuickLoginLink::requestersKey, values["key"],
                  application(sourceApplication, request, sdkVersion, values["appver"])},
                 delegate, tag);
}

int AuthexSdk_v2::quickLoginActiveStart_v2(const QString& account, uint32_t selfAppid,
                                           uint32_t selfSubAppid, uint32_t dstAppid,
                                           uint32_t dstSubAppid,
                                           const QString& dstSourceApplication,
                                           const QString& dstScheme, const Delegate& delegate,
                                           int64_t* tag) {
  authexInfo(
      "quickLoginActiveStart, uin=%@, SrcAppid:%#x, SrcSubAppid:%u DstAppid:%#x DstSubAppid:%u "
      "DstSourceApplication:%@ DstScheme:%@",
      account, selfAppid, selfSubAppid, dstAppid, dstSubAppid, dstSourceApplication, dstScheme);
  if (dstSourceApplication.isEmpty()) {
    authexError("quickLoginActiveStart login param is nil");
    return AuthexResult::refused;
  }
  const LoginRequest request{.account = account.trimmed(),
                             .appid = dstAppid,
                             .subAppid = dstSubAppid,
                             .byAppid = selfAppid,
                             .bySubAppid = selfSubAppid};
  const QString sharedKey = base::shared<LoginDeployment>()->text("login.handover.public");
  return provide(*core_, request,
                 {dstScheme, QuickLoginLink::deploymentsKey, sharedKey,
                  application(dstSourceApplication, request, 0, "0")},
                 delegate, tag);
}

int AuthexSdk_v2::quickLoginCancelled_v2(const platform::Url& link, const Delegate& delegate,
                                         int64_t* tag) {
  const QString scheme = QuickLoginLink::parameters(link).value("scheme");
  if (!delegate || !QuickLoginLink::isAppScheme(scheme)) {
    authexError("quick login param is nil");
    return AuthexResult::refused;
  }
  core_->queue.sync([&] { core_->quickLoginCancelled(scheme, delegate, tag); });
  return 0;
}

std::optional<QList<AuthexUserInfo>> AuthexSdk_v2::readUserListFromPasteboard_v2() {
  return SharedAccountList(platform_->guid(), platform_->keys).read();
}

int AuthexSdk_v2::deleteUserFromPasteboard_v2(const QString& account) {
  const auto refuse = [](DeleteResult result, const char* why) {
    authexError(why, result);
    return result;
  };
  if (account.isEmpty()) return refuse(noAccountGiven, "userAccount param is nil");
  const auto uin = platform_->config.uinOfAccount(account);
  if (!uin) return refuse(unknownName, "userAccount is nil");
  if (*uin < kLowestAccountNumber) return refuse(numberTooLow, "dwUin < 10000");
  const bool isDeleted = onLoginQueue(
      [&] { return SharedAccountList(platform_->guid(), platform_->keys).remove(*uin); });
  return isDeleted ? 0 : refuse(listUnusable, "delete err: %d");
}

int AuthexSdk_v2::getQuickLoginBuffInfo_Blurco_v2(const QString& base64, AuthexUserInfo& info) {
  const QByteArray buffer = QByteArray::fromBase64(base64.toLatin1());
  authexInfo("urlbuff len %lu vs %lu", base64.size(), buffer.size());
  base::ByteReader in(viewOf(buffer));
  for (int left = in.read<uint16_t>(); left > 0; --left) {
    const auto type = in.read<uint16_t>();
    const QByteArray body = bytesOf(in.takeCounted<uint16_t>());
    if (!in.ok()) return -1;
    if (type == blurcoUser) {
      uint64_t uin = 0;
      if (!Fields::read(body, uin, info.sNickName)) return -1;
      info.dwUserUin = static_cast<uint32_t>(uin);
    } else if (type == blurcoResult) {
      int32_t result = 0;
      const bool isWhole = Fields::read(body, result, QString());
      if (result != 0 || !isWhole) return result != 0 ? result : -1;
    }
  }
  return in.ok() ? 0 : -1;
}

QVariantMap AuthexSdk_v2::getQuickLoginAdUrl(const QString& account, const QString& bundleId) {
  const auto& deployment = base::shared<LoginDeployment>();
  const QString images = deployment->text("login.images.url");
  if (images.isEmpty()) return {};
  const QString testAccount = deployment->text("login.testAccount");
  const QString kind = !testAccount.isEmpty() && account.trimmed() == testAccount ? "test" : "app";
  authexInfo("Account=%@, test=%@", account, kind);
  const QString folder =
      QStringLiteral("%1/authex/%2/%3/").arg(images, kind, QString(bundleId).replace('.', '/'));
  return {{"IconUrl", folder + "icon.png"},
          {"AdImgUrl", folder + "ad_img.png"},
          {"ProfileUrl", folder + "profile.js"}};
}
