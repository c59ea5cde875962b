#include "sdk/link/facade/login/AuthexLoginReporter.h"

#include "platform/foundation/records/Record.h"
#include "sdk/link/universal/QelUniversalSDK.h"
#include "sdk/login/store/AuthexErrInfo.h"

namespace {

/// Added to the login SDK's result, so that the statistics tell whose fault it may be.
constexpr int kWhileConnected = -1300;
constexpr int kWhileNotConnected = -2300;

}  // namespace

void AuthexLoginReporter::loginInfo(const QVariantMap& record) {
  const auto sdk = sdk_.lock();
  const QString type = record["type"].toString();
  if (!sdk || (type != "login" && type != "exchg")) return;
  const int result = record["rst1"].toInt();
  const int offset = sdk->getStatus() == QelStatus::Ready ? kWhileConnected : kWhileNotConnected;
  const QVariantMap server = record["log"].toList().value(0).toMap();
  QelReport report{.cmd = "qel.internal.login.ah",
                   .ret = result == 0 ? 0 : result + offset,
                   .uin = record["uin"].toLongLong(),
                   .tmcost = record["used"].toInt(),
                   .reqsize = record["tslen"].toInt(),
                   .rspsize = record["trlen"].toInt(),
                   .serverip = server["ip"].toString().toStdString(),
                   .port = static_cast<uint16_t>(server["port"].toUInt()),
                   .detail = platform::describe(record).toStdString(),
                   .wid = record["uin"].toLongLong()};
  sdk->reportData(report);
  if (!isQuickLogin) return;
  report.cmd += ".fast";
  sdk->reportData(report);
}

void AuthexLoginReporter::reportFailure(const AuthexErrInfo& error) const {
  const auto sdk = sdk_.lock();
  if (!sdk) return;
  const int64_t uin = error.sErrorUserAccount.toLongLong();
  sdk->reportData({.cmd = "qel.internal.login.ah.fail",
                   .ret = error.wErrorCode,
                   .uin = uin,
                   .wid = uin,
                   .uid = error.sErrorUserAccount.toStdString()});
}
