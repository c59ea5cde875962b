#include "sdk/transfer/upload/xpReportData.h"

#include <algorithm>

#include "base/Clock.h"
#include "base/Format.h"
#include "sdk/transfer/upload/JsonText.h"
#include "sdk/transfer/upload/UploadLog.h"
#include "sdk/transfer/upload/UploadTransport.h"
#include "sdk/transfer/upload/xpAsyncTaskPool.h"
#include "sdk/transfer/upload/xpRESTfulSDKPrv.h"
#include "sdk/transfer/upload/xpToolKit.h"

xpReportData::xpReportData(File file)
    : file_(std::move(file)), startMs_(base::clock().monotonicMs()) {}

void xpReportData::setChannels(int64_t uploadedLength, size_t channelCount) {
  uploadedLength_ = std::max<int64_t>(uploadedLength, 0);
  channelCount_ = channelCount;
}

std::string xpReportData::toJson(int32_t errCode, const std::string& errMsg,
                                 const std::string& serverIp) const {
  const auto& sdk = xpRESTfulSDKPrv::shared();
  const xpRESTfulSDK::Client client = sdk->client();
  const std::string record =
      upload::JsonObject()
          .set("t_terminal", xpToolKit::stripSpace(client.osType))
          .set("t_network", static_cast<int64_t>(sdk->getNetType()))
          .set("t_action", int64_t{2})
          .set("t_err_code", int64_t{errCode})
          .set("t_err_msg", errMsg)
          .set("t_uin", file_.uin)
          .set("t_report_time", base::clock().wallSeconds())
          .set("t_server_ip", serverIp)
          .set("t_platform_name", xpToolKit::stripSpace(client.osVersion))
          .set("t_app_ver", xpToolKit::stripSpace("sdk_" + client.appVersion))
          .set("t_total_size", file_.size)
          .set("t_file_name", xpToolKit::stripSpace(file_.name))
          .set("t_file_size", file_.size)
          .set("t_file_sha", file_.sha)
          .set("t_conn_num", static_cast<int64_t>(channelCount_))
          .set("t_flag", int64_t{file_.newVlt})
          .set("t_total_delay", base::clock().monotonicMs() - startMs_)
          .set("t_flash_upload", int64_t{0})
          .set("t_extend2", std::to_string(uploadedLength_))
          .text();
  return upload::JsonObject()
      .set("count", int64_t{1})
      .setJson("data", upload::jsonArray({record}))
      .text();
}

void xpReportData::reportData(int32_t errCode, const std::string& errMsg,
                              const std::string& serverIp) const {
  const std::string json = toJson(errCode, errMsg, serverIp);
  uploadInfo("json_str = " + json);
  const std::string host = xpRESTfulSDKPrv::shared()->reportHost();
  if (host.empty()) return;
  xpAsyncTaskPool::getInstance()->reports->post([json, host] {
    const int status =
        UploadTransport::shared()->postReport("http://" + host + "/zelvar?op=all", json);
    uploadInfo(base::format("report data: r.status_code = %d", status));
  });
}
