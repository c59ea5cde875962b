// What QelSDK tells the operators: statistics and the log.

#include "sdk/link/facade/QelSDK.h"
#include "sdk/link/log/QelLogger.h"
#include "sdk/link/log/ReportBody.h"
#include "sdk/link/universal/QelUniversalSDK.h"

namespace {

/// The application's records name the device by its user.
QelReport withWid(QelReport report) {
  if (report.wid == 0) report.wid = report.uin;
  return report;
}

QelReport pageReport(const QString& page, int32_t ret, int64_t uin, int32_t tmcost,
                     const QString& detail) {
  return withWid({.cmd = page.toStdString(),
                  .ret = ret,
                  .uin = uin,
                  .tmcost = tmcost,
                  .sdkversion = "",
                  .detail = detail.toStdString()});
}

QString pathOrNull(const std::string& path) {
  return path.empty() ? QString() : QString::fromStdString(path);
}

}  // namespace

void QelSDK::reportData(const QelReport& report) {
  if (!report.cmd.empty()) core()->reportData(withWid(report));
}

void QelSDK::reportDataAll(const QelReport& report) {
  if (!report.cmd.empty()) core()->reportAllData(withWid(report));
}

void QelSDK::reportH5Data(const QString& page, int32_t ret, int64_t uin, int32_t tmcost,
                          const QString& detail) {
  if (!page.isNull()) core()->reportH5Data(pageReport(page, ret, uin, tmcost, detail));
}

void QelSDK::reportH5DataAll(const QString& page, int32_t ret, int64_t uin, int32_t tmcost,
                             const QString& detail) {
  if (!page.isNull()) core()->reportH5AllData(pageReport(page, ret, uin, tmcost, detail));
}

void QelSDK::setCommonReportInfo(const QVariantMap& info) {
  const auto text = [&](const char* key) { return info.value(key).toString().toStdString(); };
  core()->setCommonReportInfo({.appid = info.value("appid").toInt(),
                               .releaseversion = text("releaseversion"),
                               .puv = text("puv"),
                               .device = text("device"),
                               .deviceinfo = text("deviceinfo"),
                               .build = text("buildversion"),
                               .test = info.value("test").toInt() != 0});
}

QVariantMap QelSDK::accReportParamter() const {
  std::map<std::string, int> settings;
  core()->accReportParamter(settings);
  QVariantMap named;
  for (const char* const key : {"count", "ratio", "interval", "ratioError"}) {
    named.insert(key, settings[key]);
  }
  return named;
}

// ---- The log.

void QelSDK::setLogLevel(int level) {
  QelUniversalSDK::setLogLevel(level);
}

int QelSDK::logLevel() const {
  return QelUniversalSDK::getLogLevel();
}

void QelSDK::setLogCallback(std::function<void(const QString&, int)> callback) {
  QelLogger::getInstance()->setLogCallback(
      [callback = std::move(callback)](const std::string& line, QelLogLevel level) {
        callback(QString::fromStdString(line), level);
      });
}

void QelSDK::flushLog() {
  QelUniversalSDK::flushlog();
}

void QelSDK::clearCurLog() {
  QelUniversalSDK::clearCurLog();
}

QString QelSDK::showLogFile() const {
  return pathOrNull(QelLogger::getInstance()->showLogFile());
}

QStringList QelSDK::showAllLogFileName() const {
  QStringList paths;
  for (const std::string& path : QelLogger::getInstance()->showAllLogFileName()) {
    paths << QString::fromStdString(path);
  }
  return paths;
}

QString QelSDK::showLogCachePath() const {
  return pathOrNull(QelLogger::getInstance()->getLogDirname());
}

QString QelSDK::keyLog() const {
  return QString::fromStdString(core()->keyLog());
}

void QelSDK::reportDebugLog(const QString& title, const QString& content, double begin,
                            double end) {
  core()->reportDebugLog(title.toStdString(), content.toStdString(), static_cast<int64_t>(begin),
                         static_cast<int64_t>(end));
}

void QelSDK::uploadFilePath(const QString& path) {
  core()->uploadFile(path.toStdString());
}
