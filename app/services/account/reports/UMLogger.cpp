#include "app/services/account/reports/UMLogger.h"

#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/device/DeviceEx.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/account/reports/TZCommDataReportManager.h"
#include "app/services/account/reports/ZVBackupSizeManager.h"
#include "base/Clock.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/text/Text.h"

namespace {

constexpr int kPictureType = 2;

/// The collector expects every number, also those that downloads don't have.
constexpr const char* kUnusedNumbers[] = {
    "t_server_port",      "t_retry_times",       "t_batch_num",        "t_file_speed",
    "t_wait_time",        "t_prepare_time",      "t_conn_time",        "t_send_req",
    "t_recv_rsp",         "t_recv_data",         "t_process_time",     "t_flag",
    "t_flash_upload",     "t_is_compressed",     "t_compressed_size",  "t_compressed_delay",
    "t_ctl_packet_delay", "t_data_packet_dalay", "t_ack_packet_delay", "t_nsconn_step"};

QJsonObject reportData(const TZNewUploadReportModel& download) {
  QJsonObject data{
      {"t_network", static_cast<int32_t>(CloudNetworkUtils::networkType())},
      {"t_action", 1},
      {"t_err_code", static_cast<int32_t>(download.errCode)},
      {"t_uin", qint64{download.uin}},
      {"t_report_time", qint64{base::clock().wallSeconds()}},
      {"t_isp", static_cast<int32_t>(CloudNetworkUtils::getIspType())},
      {"t_total_size", qint64{download.size}},
      {"t_file_size", qint64{download.size}},
      {"t_file_type", UMLogger::transFileExt2Type(platform::pathExtension(download.name))},
      {"t_conn_num", 1},
      {"t_total_delay", qint64{download.milliseconds}},
      {"t_flash_upnum", 1}};
  for (const char* const name : kUnusedNumbers) data.insert(name, 0);

  std::pair<const char*, QString> texts[] = {
      {"t_terminal", "iOS"},
      {"t_server_ip", download.serverIp},
      {"t_platform_name", device::getCurrentPlatform()},
      {"t_platform_ver", platform::DeviceFacts::current().systemVersion},
      {"t_device_id", ""},
      {"t_app_ver", CloudDeviceManager::appVersionAndBuild()},
      {"t_url", download.url},
      {"t_file_name", download.name},
      {"t_file_id", download.fileId},
      {"t_file_sha", download.sha},
      {"t_file_path", download.path}};
  for (auto& [name, text] : texts) {
    if (!text.isNull()) data.insert(name, text.replace(',', ';'));
  }
  if (!download.thumbSize.isEmpty()) {
    data.insert("t_extend1", QStringLiteral("%1x%2")
                                 .arg(static_cast<int>(download.thumbSize.height()))
                                 .arg(static_cast<int>(download.thumbSize.width())));
  }
  return data;
}

}  // namespace

void UMLogger::reportlogV2(const TZNewUploadReportModel& download) {
  const QString collector = platform::deploymentText("report.url");
  if (download.uin > kNobody && !collector.isEmpty()) {
    TZCommDataReportManager::sharedInstance()->startReportData(
        {.reportName = "TZNewUploadReportModel",
         .reportData = reportData(download),
         .reportUrl = collector + "/zelvar?op=all"});
  }
  // Only names in upper case count, as the camera gives them.
  const QString extension = platform::pathExtension(download.name);
  if (transFileExt2Type(extension) == kPictureType && extension == extension.toUpper()) {
    ZVBackupSizeManager::addUploadImageSize(download.size);
  }
}

int UMLogger::transFileExt2Type(const QString& extension) {
  static const QList<QStringList> kinds{
      {"PPTX", "DOC", "DOCX", "XLS", "XLSX", "CSV", "PPT", "PDF", "HTML", "HTM", "NUMBERS", "KEY",
       "PAGES", "TXT", "RTF"},
      {"PNG", "JPG", "JPEG", "BMP", "GIF", "TIFF"},
      {"MP3", "AAC", "ALAC", "AIFF", "M4A", "M4R", "WAV"},
      {"MOV", "MP4", "MPV", "3GP", "RMVB", "AVI", "FLV", "H261", "H263", "H264", "MPEG4", "M4V"}};
  const auto kind = std::ranges::find_if(
      kinds, [upper = extension.toUpper()](const auto& each) { return each.contains(upper); });
  return static_cast<int>(kind - kinds.begin()) + 1;
}
