#include "app/shell/launch/TransferServers.h"

#include "app/common/LogModules.h"
#include "platform/foundation/Log.h"
#include "sdk/transfer/download/TZDownloadStrategyManager.h"
#include "sdk/transfer/facade/RESTfulSDK.h"

namespace shell {
namespace {

const QString kSection = "PhotoSvrList";
const QString kDownloadDirect = "DownloadDirectIP";
const QString kDownloadBackup = "DownloadBackupIP";
const QString kUploadOptimum = "OptimumIP_ZV_HTTP_Upload";
const QString kUploadBackup = "BackupIP_ZV_HTTP_Upload";

}  // namespace

QStringList TransferServers::extendDataKeys() {
  return {kSection};
}

QStringList TransferServers::extendDataSubKeysForKey(const QString& key) {
  if (key != kSection) return {};
  return {"OptimumIP_ZelVar", "BackupIP_ZelVar", kDownloadDirect,
          kDownloadBackup,    kUploadOptimum,    kUploadBackup};
}

void TransferServers::didGetConfigSuccess(const QMap<QString, QByteArray>&) {
  platform::logDebug(kModuleNone, "didGetQelConfigSuccess");
}

void TransferServers::didGetConfigDataSuccess(const QMap<QString, QMap<QString, QString>>& data) {
  if (!data.contains(kSection)) return;
  const QMap<QString, QString> servers = data[kSection];
  if (servers.contains(kUploadOptimum) && servers.contains(kUploadBackup)) {
    platform::logInfo(kModuleNone, QString("UploadOptimumIP=%1, UploadBackupIP=%2")
                                       .arg(servers[kUploadOptimum], servers[kUploadBackup]));
    RESTfulSDK::sharedInstance()->setIpConfig(servers[kUploadOptimum], servers[kUploadBackup]);
  }
  const auto& downloads = TZDownloadStrategyManager::shareInstance();
  downloads->setDownloadDirectIP(servers[kDownloadDirect]);
  downloads->setDownloadBackupIP(servers[kDownloadBackup]);
}

}  // namespace shell
