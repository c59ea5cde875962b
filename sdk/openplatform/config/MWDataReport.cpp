#include "sdk/openplatform/config/MWDataReport.h"

#include "platform/foundation/Bundle.h"
#include "platform/foundation/DeviceFacts.h"
#include "sdk/openplatform/common/Endpoints.h"
#include "sdk/openplatform/common/MwApiTool.h"
#include "sdk/openplatform/config/ConfigManager.h"
#include "sdk/openplatform/http/MarvaneRequest.h"
#include "sdk/openplatform/objects/KXApiDatastore.h"

using namespace openplatform;

namespace {

constexpr auto kQverDefault = "ios.SDK.1.8";

void send(const QByteArray& method, const QString& path, const Fields& query) {
  if (!ConfigManager::GetInstance().isDataReportEnable()) return;
  const QString url = address(Service::report, path + '?' + joinQuery(query));
  MarvaneRequest::connect({.url = url, .method = method});
}

QString orElse(const QString& text, const QString& fallback) {
  return text.isNull() ? fallback : text;
}

void sendCgiReport(int result, int reportType, const QVariantMap& own) {
  const auto& bundle = platform::Bundle::main();
  const KXApiDatastore& store = KXApiDatastore::instance();
  Fields query{{"platform", "2"},
               {"via", "2"},
               {"uin", "1000"},
               {"app_id", orElse(store.appId, "appId")},
               {"openid", orElse(store.openId, "openid")},
               {"result", QString::number(result)},
               {"report_type", QString::number(reportType)},
               {"os_ver", platform::DeviceFacts::current().systemVersion},
               {"sdk_ver", MwApiTool::kSDKInfoSDKVersion},
               {"boundid", bundle->text("CFBundleIdentifier")},
               {"app_ver", bundle->text("CFBundleVersion")},
               {"packagename", bundle->text("CFBundleName")}};
  query.insert(fieldsOf(own));
  send("POST", "/cgi-bin/appstage/mstats_report", query);
}

}  // namespace

void MWDataReport::reportData(const QString& action, const QString& appId,
                              std::optional<double> seconds) {
  Fields query{{"strValue", appId}, {"nValue", action}, {"qver", kQverDefault}, {"tag", "0"}};
  if (seconds) query["elt"] = QString::number(static_cast<int64_t>(*seconds));
  send("GET", "/report/report", query);
}

void MWDataReport::cgiLoginReport(int result) {
  sendCgiReport(result, 1, {{"act_type", 5}, {"login_status", 0}, {"need_user_auth", 0}});
}

void MWDataReport::cgiShareReport(const Share& share) {
  sendCgiReport(0, share.reportType,
                {{"type", share.type},
                 {"to_type", 0},
                 {"act_type", share.actType},
                 {"to_uin", 0},
                 {"call_source", share.callSource}});
}

void MWDataReport::cgiStatisticReport(int result, int reportType) {
  sendCgiReport(result, reportType, {{"act_type", 18}, {"to_uin", 0}});
}

void MWDataReport::reportCheck(const QString& command, int result, int code,
                               const QString& detail) {
  const KXApiDatastore& store = KXApiDatastore::instance();
  const auto device = platform::DeviceFacts::current();
  QStringList data{QString("result=%1&code=%2").arg(result).arg(code),
                   "openid=" + store.openId,
                   "appid=" + store.appId,
                   detail,
                   "platform=2",
                   QString("sdk_ver=") + MwApiTool::kSDKInfoSDKVersion,
                   "cmd=" + command,
                   "os_ver=" + device.systemVersion,
                   "model_Name=" + device.model};
  data.removeAll(QString());
  send("GET", "/code.cgi",
       {{"domain", callbackHost()},
        {"cgi", "opensdk"},
        {"type", "0"},
        {"code", "0"},
        {"time", "100"},
        {"data", data.join('&')}});
}
