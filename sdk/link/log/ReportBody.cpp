#include "sdk/link/log/ReportBody.h"

#include <string_view>

#include "base/Text.h"
#include "sdk/link/core/QelErrorInfos.h"
#include "sdk/link/core/Util.h"

namespace {

constexpr std::string_view kNames =
    "commandid,apn,resultcode,stime,touin,tmcost,reqsize,rspsize,frequency,sdkversion,seq,serverip,"
    "port,detail,dtype,odetails,runmode,cipuser,ldns,busiserverip,usid,wid,qelcode,qelsubcode,"
    "bizcode";

/// Ordinary texts go as they are; only what would end the value is escaped.
std::string plain(std::string_view text) {
  std::string value;
  for (const char letter : text) {
    const bool ends = std::string_view("&=+%#").find(letter) != std::string_view::npos ||
                      static_cast<unsigned char>(letter) < 0x20 || letter == 0x7F;
    if (ends) {
      value += '%' + base::toUpperHex({&letter, 1});
    } else {
      value += letter;
    }
  }
  return value;
}

/// The values of one event, in the order of their names.
std::vector<std::string> values(const QelStatisticsReportModel& record) {
  const auto number = [](auto value) { return std::to_string(value); };
  return {plain(record.cmd),
          plain(record.apn),
          number(record.ret),
          number(record.stime),
          number(record.uin),
          number(record.tmcost),
          number(record.reqsize),
          number(record.rspsize),
          number(record.frequency),
          plain(record.sdkversion),
          plain(record.seq),
          plain(record.serverip),
          number(record.port),
          Util::UrlEncode(record.detail),
          number(record.dtype),
          Util::UrlEncode(record.odetails),
          number(static_cast<int>(record.runsInBackground)),
          plain(record.cipuser),
          "",
          plain(record.busiserverip),
          plain(record.uid),
          number(record.wid),
          number(BuildQelError(record.sdkcode, record.qelcode, "").code),
          number(BuildQelSubError(record.sdkcode, record.qelcode).code),
          number(record.bizcode)};
}

}  // namespace

std::string reportBody(const QelCommonStatisticsReportModel& common,
                       const std::vector<QelStatisticsReportModel>& records) {
  std::string body =
      "appid=" + std::to_string(common.appid) + "&releaseversion=" + plain(common.releaseversion) +
      "&puv=" + plain(common.puv) + "&device=" + Util::UrlEncode(common.device) +
      "&deviceinfo=" + Util::UrlEncode(common.deviceinfo) + "&build=" + plain(common.build) +
      "&test=" + std::to_string(static_cast<int>(common.test)) + "&key=";
  body += kNames;
  for (size_t record = 0; record < records.size(); ++record) {
    const std::string start = "&" + std::to_string(record + 1) + "_";
    int field = 0;
    for (const std::string& value : values(records[record])) {
      body += start + std::to_string(++field) + "=" + value;
    }
  }
  return body + "&count=" + std::to_string(records.size());
}
