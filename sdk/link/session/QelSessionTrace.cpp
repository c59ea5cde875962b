#include "sdk/link/session/QelSessionTrace.h"

#include "base/Clock.h"
#include "base/Format.h"
#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/core/QelErrorInfos.h"
#include "sdk/link/session/QelConnectionBase.h"
#include "sdk/link/session/SessionReport.h"

int QelSessionTrace::cIpCode(QelIpType type) {
  switch (type) {
    case QelIpType::Latest:
      return 0;
    case QelIpType::Optimum:
      return 1;
    case QelIpType::Dns:
      return 2;
    case QelIpType::Backup:
      return 3;
    case QelIpType::CDN:
      return 4;
    case QelIpType::Redirect:
      return 5;
    case QelIpType::Unknow:
      return 6;
    case QelIpType::DEV:
      return 8;
    default:
      return 9;
  }
}

void QelSessionTrace::start() {
  startMs_ = base::clock().monotonicMs();
}

void QelSessionTrace::connectOk(const QelConnectionBase& connection, QelIpType type) {
  reportConnect(connection, 5000 + 100 * cIpCode(type));
}

void QelSessionTrace::connectError(const QelConnectionBase& connection, int error, QelIpType type) {
  connectError_ = error;
  reportConnect(connection, -(5000 + 100 * cIpCode(type) + error));
}

void QelSessionTrace::reportConnect(const QelConnectionBase& connection, int result) {
  connectMs_ = base::clock().monotonicMs();
  const auto command = context_->dataSource->isBackground() ? &QelCommandNames::connectBgLogCmd
                       : first                              ? &QelCommandNames::connectFirstLogCmd
                                                            : &QelCommandNames::connectLogCmd;
  first = false;
  reportSessionEvent(*context_, command,
                     {.ret = result,
                      .tmcost = static_cast<int32_t>(connectMs_ - startMs_),
                      .serverip = connection.getServerIp(),
                      .port = connection.getServerPort()});
}

void QelSessionTrace::handshakeTimeout(const IPInfoModel& model) {
  handshakeEnded(model, QelErrorCode::RequestTimeout);
}

void QelSessionTrace::handshakeEnded(const IPInfoModel& model, int result) {
  const int64_t took = base::clock().monotonicMs() - connectMs_;
  const auto command = context_->dataSource->isBackground() ? &QelCommandNames::handshakeBgLogCmd
                                                            : &QelCommandNames::handshakeLogCmd;
  reportSessionEvent(*context_, command,
                     {.ret = result,
                      .tmcost = static_cast<int32_t>(took),
                      .serverip = model.ip,
                      .port = model.port});
}

std::string QelSessionTrace::generateTrace(const IPInfoModel& model, int index, bool success,
                                           const std::string& message) {
  const int took = startMs_ == 0 ? 0 : static_cast<int>(base::clock().monotonicMs() - startMs_);
  const auto command = context_->dataSource->isBackground() ? &QelCommandNames::sessionBgLogCmd
                                                            : &QelCommandNames::sessionLogCmd;
  const int result = result_ == QelSessionResult::ConnectFail ? connectError_
                     : success                                ? 0
                                                              : static_cast<int>(result_);
  reportSessionEvent(*context_, command,
                     {.ret = result, .tmcost = took, .serverip = model.ip, .port = model.port});
  return base::format(
      "no.%d:ip=%s,port=%d,type=%s,protocol=%s,apn=%s;timecost:%dms;succ=%d,msg=[%s]", index,
      model.ip.c_str(), model.port, ToString(model.type), ToString(model.protocol),
      ToString(model.apnInUse), took, success, message.c_str());
}
