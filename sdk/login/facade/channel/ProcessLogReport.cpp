#include "sdk/login/facade/channel/ProcessLogReport.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "base/Inflate.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/records/PropertyList.h"
#include "sdk/login/store/LoginFiles.h"
#include "sdk/login/store/LoginQueue.h"
#include "sdk/login/store/device/AuthexPlatformInfo.h"
#include "sdk/login/store/log/AuthexLog.h"
#include "sdk/login/store/log/UploadLogFile.h"
#include "sdk/login/wire/Fields.h"

namespace {

constexpr uint32_t kLogReportRole = 85;
constexpr qsizetype kMostRecords = 20;
constexpr qsizetype kLargestDocument = 10'240;

QByteArray jsonLoginString(const QVariantList& records) {
  const auto& platform = AuthexPlatformInfo::shared();
  const LoginDevice& device = platform->device;
  QJsonObject document{{"os", "1"},
                       {"os_v", device.iosVer},
                       {"app_v", device.appBundleShortVersionString},
                       {"sdk_v", QString::number(LoginDevice::authexBigVer)},
                       {"ksid", platform->guidForReport()},
                       {"btime", device.authexBuildTime},
                       {"bver", device.authexIosSdkVer},
                       {"device", device.devType},
                       {"app_n", device.appMainBundleIndentify},
                       {"lst", QJsonArray::fromVariantList(records)}};
  if (!device.appDisplayName.isEmpty()) document["disp_name"] = device.appDisplayName;
  return QJsonDocument(document).toJson(QJsonDocument::Indented);
}

std::optional<QByteArray> jsonLoginData(const QVariantList& records) {
  QByteArray packed = bytesOf(base::deflate(viewOf(jsonLoginString(records))));
  if (packed.size() > kLargestDocument) return std::nullopt;
  return Fields::write(uint16_t{1}, packed);
}

}  // namespace

ProcessLogReport::ProcessLogReport() : filePath_(dataSafeFilePathWithName("authex_login_log")) {
  const auto stored = platform::files::read(filePath_);
  authexTrace(stored ? "Has Login Log file" : "Can not find Login Log file");
  if (stored) keep(platform::PropertyList::read(*stored).toList());
}

void ProcessLogReport::keep(QVariantList records) {
  loginArray_ = records.mid(std::max<qsizetype>(0, records.size() - kMostRecords));
}

void ProcessLogReport::writeDictTofile(const QVariantMap& record) {
  keep(loginArray_ + QVariantList{record});
  platform::files::replace(filePath_, platform::PropertyList::write(loginArray_));
}

std::optional<QByteArray> ProcessLogReport::beginReport() {
  if (!loginArrayForSend_.isEmpty() || loginArray_.isEmpty()) return std::nullopt;
  const QVariantList records = std::exchange(loginArray_, {});
  const auto package = jsonLoginData(records);
  if (package) loginArrayForSend_ = records;
  return package;
}

void ProcessLogReport::reportLog(const QString& account, uint32_t appid) {
  const auto package = beginReport();
  if (package && channel().sendToAuthexTran(account, appid, kLogReportRole, *package) != 0) {
    keep(std::exchange(loginArrayForSend_, {}) + loginArray_);
  }
}

void ProcessLogReport::reportErrorLog(const QString& account, uint32_t appid) {
  const auto package = beginReport();
  if (!package) return;
  const auto& platform = AuthexPlatformInfo::shared();
  const uint32_t uin = platform->config.uinOfAccount(account).value_or(0);
  std::optional<UploadLogFile::Ticket> st;
  if (const auto found = platform->tickets.sigByAppid(uin, appid, "ST")) {
    st = {found->sig, found->sigKey};
  }
  const QByteArray packed = UploadLogFile::makeLogPkg(UploadLogFile::Type::processReport, *package,
                                                      uin, appid, st, base::clock().wallSeconds());
  UploadLogFile::uploadLogPkg(packed, [this, weak = weak_from_this()](bool) {
    authexRunQueue().async([this, weak] {
      if (const auto self = weak.lock()) loginArrayForSend_.clear();
    });
  });
}
