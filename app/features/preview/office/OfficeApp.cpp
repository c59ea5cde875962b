#include "app/features/preview/office/OfficeApp.h"

#include "app/common/LogModules.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/settings/CommonSources.h"
#include "app/services/account/ZVConfigManager.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/Log.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace office {
namespace {

using platform::deploymentText;
using platform::Url;

constexpr int kEditTouch = 35011;
/// The codes of the latest edits. Stored, because this app may be ended while the other one runs.
const QString kStartedEditsKey = QStringLiteral("OfficeStartedEdits");
constexpr int kMostStartedEdits = 20;

Url encoded(const QString& text) {
  return Url(platform::percentEncoded(text, "!$&'()*+,/:;=?@"));
}

QStringList startedEdits() {
  return CloudUserDefaultsUtils::objectForUserKey(kStartedEditsKey).toStringList();
}

void rememberEdit(const QString& code) {
  QStringList codes = startedEdits();
  codes.removeAll(code);
  codes.prepend(code);
  CloudUserDefaultsUtils::setUserObject(codes.mid(0, kMostStartedEdits), kStartedEditsKey);
}

Url startEdit(const ZelvarFile& file, const QString& scheme) {
  const QString user = QString::number(CommonSources::currentUin());
  const QString token =
      QStringList{platform::deviceIdentifier(), file.pdirkey().toHex(), file.fid()}.join('_');
  const QString code = token + '_' + user;
  rememberEdit(code);
  QString wopi = ZVConfigManager::sharedInstance()->officeWOPIURL();
  if (wopi.isEmpty()) wopi = deploymentText("web.origin") + "/wopi/files/";
  // A bar in the name would start fields of its own.
  const QString name = file.name().replace('|', ' ');
  return encoded(
      QString("%1:ofe|u|%2%3|d|%4|e|%5|n|%6|a|App|p|zelvaroffice|c|%7")
          .arg(scheme, wopi, token, deploymentText("office.partner_id"), user, name, code));
}

/// Invalid when the deployment names none.
Url storePage(const QString& name) {
  if (ZVFileUtils::isWordSupportOpenTypeFile(name)) return Url(deploymentText("office.store.word"));
  if (ZVFileUtils::isExcelSupportOpenTypeFile(name))
    return Url(deploymentText("office.store.excel"));
  return ZVFileUtils::isPPTTypeFile(name) ? Url(deploymentText("office.store.powerpoint")) : Url();
}

}  // namespace

bool isEditable(const ZelvarFile& file) {
  return ZVFileUtils::isOfficeSupportOpenTypeFile(file.name()) &&
         !ZVLocalFileManager::hasOpenInFile(file) && !file.isShare();
}

void edit(const ZelvarFile& file) {
  reportTouch(kEditTouch);
  platform::UrlOpener& opener = platform::Application::shared()->urlOpener();
  const QString scheme = ZVFileUtils::officeURLSchemePrefix(file.name());
  if (!opener.canOpen(encoded(scheme + "-wopi-support-1605:"))) {
    opener.open(storePage(file.name()));
    return;
  }
  const Url launch = startEdit(file, scheme);
  platform::logInfo(kModuleView, "跳转office的完整路径是" + launch.text());
  opener.open(launch);
}

ZelvarFilePtr fileOfReturnLink(const QVariantMap& params) {
  const QString code = params["c"].toString();
  const QStringList parts = code.split('_');
  if (parts.size() <= 2) {
    platform::logDebug(kModuleView, "office 返回的scheme信息不全" + code);
    return nullptr;
  }
  if (parts.last().toLongLong() != CommonSources::currentUin()) {
    ZVMessageTip::warnning("请确认office登录的账号是当前账号");
    return nullptr;
  }
  if (parts.first() != platform::deviceIdentifier() || !startedEdits().contains(code)) {
    platform::logWarning(kModuleView, "a return link for an edit that was not started");
    return nullptr;
  }
  const auto file = std::make_shared<ZelvarFile>();
  file->setPdirkey(QByteArray::fromHex(parts[1].toLatin1()));
  file->setFid(parts[2]);
  return file;
}

}  // namespace office
