#include "sdk/link/session/SpeedTestRequests.h"

#include <algorithm>

#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/core/Util.h"
#include "sdk/link/wire/Commands.h"
#include "sdk/link/wire/QelLog.h"

using namespace NEWZMF_SERVICE;

QelGetTestIPRequest::QelGetTestIPRequest(int64_t number, QelContext* context, Done done)
    : QelRequest(number, context), done_(std::move(done)) {
  if (const auto current = login()) command = current->commandNames().gettestipCommand;
  encryptType = QelEncryptTypeFixedKey;
}

void QelGetTestIPRequest::buildBusiData() {
  const QelAPNType apn = context()->dataSource->getCurrentApn();
  packBusiness(QelCmdGetTestSpeedIpListReq{static_cast<int8_t>(apn)},
               "QelCmdGetTestSpeedIpListReq");
}

void QelGetTestIPRequest::onReceiveData(Response* response, const QelDataPtr&) {
  QelCmdGetTestSpeedIpListRsp given;
  if (const int result = response ? UnpackGask(response->BusiBuff, given) : Gask::Ok;
      result != Gask::Ok) {
    qelError()("UnpackGask QelCmdGetTestSpeedIpListRsp error. ret:%d", result);
  }
  std::vector<QelIPSpeedInfo> list;
  for (const QelSpeedTestIpInfo& info : given.ipList) {
    if (info.ip == 0 && info.ipText.empty()) {
      qelError()("ip is empty!");
      continue;
    }
    list.push_back({.ip = info.ip != 0 ? Util::Int2ip(info.ip) : info.ipText,
                    .addressIsText = info.ip == 0,
                    .port = static_cast<uint16_t>(info.port)});
  }
  isAnswered_ = true;
  reportSuccess();
  done_(std::move(list));
}

QelSpeedTestReportRequest::QelSpeedTestReportRequest(int64_t number, QelContext* context,
                                                     std::vector<QelIPSpeedInfo> results)
    : QelRequest(number, context), results_(std::move(results)) {
  if (const auto current = login()) command = current->commandNames().speedtestCommand;
  autoRetryCount = 0;
}

void QelSpeedTestReportRequest::buildBusiData() {
  const auto apn = static_cast<int8_t>(context()->dataSource->getCurrentApn());
  QelCmdSpeed4TestReq report;
  for (const QelIPSpeedInfo& info : results_) {
    // An address that answered took some time, however little.
    const int64_t least = info.succeeded() ? 1 : 0;
    QelReportTestIpInfo result;
    result.result = info.testResult;
    if (info.addressIsText) result.domain = info.ip;
    result.ip = info.addressIsText ? 0 : Util::ip2Int(info.ip);
    result.port = static_cast<int16_t>(info.port);
    result.latency = {std::max(info.connect, least), std::max(info.upstream, least),
                      std::max(info.downstream, least), std::max(info.accecptuy, least)};
    result.apn = apn;
    report.testResults.push_back(std::move(result));
  }
  packBusiness(report, "QelCmdSpeed4TestReq");
}

QelAutoTestRequest::QelAutoTestRequest(int64_t number, QelContext* context,
                                       const std::string& testCommand)
    : QelRequest(number, context) {
  command = testCommand;
  encryptType = QelEncryptTypeB2;
}

void QelAutoTestRequest::buildBusiData() {
  packBusiness(QelCloudCmdTestReq{std::string(100, '0')}, "QelCloudCmdTestReq");
}

void QelAutoTestRequest::handleResponse(Response& response) {
  QelCloudCmdTestRsp business;
  if (response.BusiBuff.empty()) return fail(QelErrorCode::NoBusinessData);
  if (UnpackGask(response.BusiBuff, business) != Gask::Ok) return fail(QelErrorCode::UnpackError);
  reportSuccess();
}
