#include "service/login/QRCodeLogins.h"

#include "service/login/LoginPictures.h"

namespace service {
namespace {

namespace result {
constexpr uint8_t refused = 16;
constexpr uint8_t expired = 17;
constexpr uint8_t notConfirmed = 48;
}  // namespace result

constexpr uint16_t kSecondsBetweenQueries = 2;

template <class Command, class Work>
QByteArray serve(const QByteArray& request, Work work) {
  Command command;
  if (!command.decodeRequest(request)) return {};
  work(command);
  return command.encodeResponse();
}

uint32_t now() {
  return static_cast<uint32_t>(base::clock().wallSeconds());
}

}  // namespace

QByteArray QRCodeLogins::answer(uint32_t user, const QByteArray& request) {
  const auto scanned = [&](QRScannerCmd& command) { scan(command, user); };
  switch (QRCodeCmd::commandOf(request)) {
    case QRCodeCmd_0x31::kCommand:
      return serve<QRCodeCmd_0x31>(request, [this](auto& command) { show(command); });
    case QRQueryCmd::kCommand:
      return serve<QRQueryCmd>(request, [this](auto& command) { query(command); });
    case QRVerifyCmd::kCommand:
      return serve<QRVerifyCmd>(request, scanned);
    case QRConfirmCmd::kCommand:
      return serve<QRConfirmCmd>(request, scanned);
    default:
      return {};
  }
}

void QRCodeLogins::show(QRCodeCmd_0x31& command) {
  const auto application = command.reqTlvList.find<QRCodeTlv_22>();
  const auto look = command.reqTlvList.find<QRCodeTlv_27>();
  const QByteArray key = codes_.add({application ? application->sAppName : QString()});
  lastText_ = prefix_ + "?k=" + authex_base64_encode_url(key);
  command.qrSig = keys_.add(key);
  command.qrPicData = drawQrCode(lastText_, look ? look->qrParams : QRParams());
  command.dwExpireTime = static_cast<uint32_t>(kLife.count());
  command.wQueryTime = kSecondsBetweenQueries;
}

void QRCodeLogins::query(QRQueryCmd& command) {
  const QByteArray* const key = keys_.find(command.qrSig);
  const Code* const code = key ? codes_.find(*key) : nullptr;
  if (!code || !code->login) {
    command.cResult = code ? result::notConfirmed : result::expired;
    return;
  }
  command.ddwUin = code->scannedBy;
  command.dwSigTime = now();
  command.ticket = tickets_.passwordTicket(*code->login);
}

void QRCodeLogins::scan(QRScannerCmd& command, uint32_t user) {
  Code* const code = codes_.find(command.qrCodeSig);
  if (!code) {
    command.cResult = result::expired;
    return;
  }
  const bool confirms = command.wCmd == QRConfirmCmd::kCommand;
  const bool isUsers = code->scannedBy == user || (code->scannedBy == 0 && !confirms);
  if (!isUsers || !tickets_.loginOf(TicketKind::ticketGranting, command.clientSt, user)) {
    command.cResult = result::refused;
    return;
  }
  code->scannedBy = user;
  if (confirms && !code->login) code->login = tickets_.begin(user);
  command.dwStTime = now();
  command.appName = code->appName;
}

}  // namespace service
