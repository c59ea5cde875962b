#include "sdk/link/request/TicketRequests.h"

#include "sdk/link/core/QelContext.h"
#include "sdk/link/core/QelLogin.h"
#include "sdk/link/wire/Commands.h"
#include "sdk/link/wire/QelLog.h"

using namespace NEWZMF_SERVICE;

void QelGetB2Callback::didRequestTimeout() {
  didB2LoginFail(BuildErrorInfo(QelErrorCode::RequestTimeout));
}

QelTicketRequest::QelTicketRequest(int64_t number, QelContext* context)
    : QelReportingRequest(number, context) {
  timeout = std::chrono::seconds(60);
  forceRetryCount = 2;
}

void QelTicketRequest::finishWithTicket(std::string_view loginAnswer) {
  QelCmdLoginRsp ticket;
  const int result = UnpackGask(loginAnswer, ticket);
  if (result != Gask::Ok || ticket.B2.empty() || ticket.GTKEY_B2.empty()) {
    qelError()(
        "Unpack QelCmdLoginRsp fail, ret %d, b2Rsp.B2.size() = %zu b2Rsp.GTKEY_B2.size() = %zu",
        result, ticket.B2.size(), ticket.GTKEY_B2.size());
    fail(QelErrorCode::NoBusinessData);
    return;
  }
  qelDebug()("finally, get B2 size = %zu, GTKEY_B2 size = %zu", ticket.B2.size(),
             ticket.GTKEY_B2.size());
  suid_ = std::move(ticket.suid);
  b2_ = std::move(ticket.B2);
  b2Key_ = std::move(ticket.GTKEY_B2);
  didGetTicket();
  reportSuccess();
}

void QelTicketRequest::tellSuccess(QelGetB2Callback& receiver) {
  receiver.didB2LoginSuccess(suid_, b2_, b2Key_);
}

QelB2Request::QelB2Request(int64_t number, QelContext* context)
    : QelTicketRequest(number, context) {
  command = "qel.login";
  encryptType = QelEncryptTypeST;
  needAuth = true;
}

void QelB2Request::buildBusiData() {
  QelCmdLoginReq request;
  request.suid = loginInfo(QelLoginInfoType::Suid);
  packBusiness(request, "QelCmdLoginReq");
}

void QelB2Request::handleResponse(Response& response) {
  finishWithTicket(response.BusiBuff);
}

void QelB2Request::didGetTicket() {
  if (const auto current = login()) current->setLoginInfoByType(QelLoginInfoType::Suid, suid());
}

std::string QelB2Request::reportName() const {
  const auto current = login();
  return current ? current->commandNames().b2LoginLogCmd : command;
}

QelB2NoUinRequest::QelB2NoUinRequest(int64_t number, QelContext* context)
    : QelTicketRequest(number, context) {
  command = "qel.loginnouin";
}

void QelB2NoUinRequest::buildBusiData() {
  packBusiness(QelCmdLoginNoUinReq{agreement_.publicKey(), {}}, "QelCmdLoginNoUinReq");
}

void QelB2NoUinRequest::handleResponse(Response& response) {
  std::string plain;
  const int result =
      agreement_.decrypt<QelCmdLoginNoUinRsp>(response.Extra, command, response.BusiBuff, plain);
  if (result != 0) {
    fail(result);
  } else {
    finishWithTicket(plain);
  }
}

std::string QelB2NoUinRequest::reportName() const {
  const auto current = login();
  return current ? current->commandNames().b2NoUinLoginLogCmd : command;
}
