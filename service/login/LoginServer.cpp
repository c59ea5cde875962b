#include "service/login/LoginServer.h"

#include "base/Files.h"
#include "base/RandomSource.h"
#include "base/Text.h"
#include "service/login/LoginPaths.h"

namespace service {
namespace {

constexpr size_t kFrameStartSize = 3;
constexpr uint8_t kChannelRefusal = 1;
constexpr uint32_t kNoticeWaitMs = 3000;
constexpr int kBadRequest = 400;
constexpr int kNoAnswer = 504;
constexpr size_t kLargestReport = 2 << 20;

base::HttpResponse binary(std::string_view body) {
  return {200, {{"Content-Type", "application/octet-stream"}}, std::string(body)};
}

}  // namespace

LoginServer::LoginServer(const std::filesystem::path& folder, Cloud& cloud, LoginKeys keys,
                         std::string ticketSecret, const base::Deployment& settings,
                         base::Durable durable)
    : reports_(folder / "reports", {.largestFile = kLargestReport, .all = 400 << 20}),
      keys_(std::move(keys)),
      tickets_(std::move(ticketSecret), std::bind_front(&Cloud::loginSeal, &cloud)),
      accounts_(databasePath(folder), cloud, durable),
      outbox_(folder / "sms-outbox.txt"),
      qrCodes_(tickets_, QString::fromStdString(settings.text("login.qr.prefix"))),
      passwordReset_(PasswordResetPage::Password::ofAccount, accounts_, outbox_, cloud),
      separatePasswordReset_(PasswordResetPage::Password::separate, accounts_, outbox_, cloud) {}

std::filesystem::path LoginServer::databasePath(const std::filesystem::path& folder) {
  return folder / "accounts.sqlite";
}

// Frames.

std::optional<size_t> LoginServer::frameSize(std::string_view start) {
  base::ByteReader reader(start);
  const bool isFrame = reader.read<uint8_t>() == kStartByte;
  const size_t size = reader.read<uint16_t>();
  return isFrame && size > kFrameStartSize ? std::optional(size) : std::nullopt;
}

void LoginServer::serve(base::Connection& connection) {
  while (const auto size = frameSize(connection.peek(kFrameStartSize))) {
    const auto frame = connection.read(*size);
    if (!frame) return;
    const std::string reply = answer(*frame);
    if (reply.empty() || !connection.write(reply)) return;
  }
}

std::string LoginServer::answer(std::string_view bytes) {
  QByteArray shareKey;
  const auto frame = RequestFrame::open(bytesOf(bytes), [&](const QByteArray& clientKey) {
    const auto secret = keys_.exchange.agreeWithPoint(viewOf(clientKey));
    return shareKey = secret ? AuthexMd5HashBuffer(bytesOf(*secret)) : QByteArray();
  });
  TransportRequest carried;
  const bool isStep = frame && frame->head.wCommand == kLoginCommand;
  const bool isCarried =
      frame && frame->head.wCommand == kTransportCommand && Fields::read(frame->body, carried);
  if (!isStep && !isCarried) return {};

  std::lock_guard lock(mutex_);
  const QByteArray body = isStep ? answerStep(*frame) : answerChannel(carried);
  if (body.isNull()) return {};
  return ReplyFrame::seal(frame->head, body, frame->usesSharedKey() ? shareKey : frame->randomKey)
      .toStdString();
}

QByteArray LoginServer::answerStep(const RequestFrame& frame) {
  LoginRequestBody request;
  if (!Fields::read(frame.body, request)) return {};
  LoginSteps::Reply reply = steps_.answer(frame.head.dwUin, request);
  // Without this record a client asks for a notice after every reply but a success, and waits.
  auto& terms = reply.records.add<AuthexTlv_0x508>();
  terms.cFlag = !notice_.msg.isEmpty();
  terms.dwTimeout = kNoticeWaitMs;
  return Fields::write(LoginReplyBody{request.wSubCmd, reply.code, reply.records});
}

QByteArray LoginServer::answerChannel(const TransportRequest& request) {
  const QByteArray refusal = Fields::write(TransportReply{kChannelRefusal, {}, {}});
  if (request.type > transportUnderTicket) return refusal;

  const bool hasTicket = request.type == transportUnderTicket;
  const auto holder = hasTicket ? tickets_.open(TicketKind::session, request.ticket)
                                : std::optional(Tickets::Holder());
  const QByteArray key = tickets_.keyOf(request.ticket);
  const auto inner = hasTicket ? AuthexUlvoDecrypt(request.inner, key) : request.inner;
  if (!holder || holder->expired || !inner) return refusal;

  const QByteArray data = inner->mid(sizeof(uint32_t));  // behind the client's idea of our time
  const QByteArray payload = answerRole(request.role, static_cast<uint32_t>(holder->user), data);
  if (payload.isNull()) return refusal;
  return Fields::write(
      TransportReply{0, request.type, hasTicket ? AuthexUlvoEncrypt(payload, key) : payload});
}

QByteArray LoginServer::answerRole(uint32_t role, uint32_t user, const QByteArray& data) {
  switch (role) {
    case role::registration:
      return registration_.answer(data);
    case role::qrCode:
      return qrCodes_.answer(user, data);
    case role::deviceLock:
      return deviceLocks_.answer(user, data);
    case role::report:
      return user && keepReport("report", viewOf(data)) ? QByteArray("") : QByteArray();
    default:
      return {};
  }
}

// Posts.

std::map<std::string, std::function<base::HttpResponse(const base::HttpRequest&)>>
LoginServer::postHandlers() {
  const auto proxy = [this](const base::HttpRequest& request) {
    const std::string reply = answer(request.body);
    return reply.empty() ? base::HttpResponse{kNoAnswer} : binary(reply);
  };
  const auto log = [this](const base::HttpRequest& request) {
    return keepReport("log", request.body) ? binary("") : base::HttpResponse{kBadRequest};
  };
  const auto reset = [this](PasswordResetPage& page) {
    return [this, &page](const base::HttpRequest& request) {
      std::lock_guard lock(mutex_);
      return page.answer(request);
    };
  };
  return {{kLoginProxyPath, proxy},
          {kPasswordResetPath, reset(passwordReset_)},
          {kSeparatePasswordResetPath, reset(separatePasswordReset_)},
          {kLoginLogPath, log},
          {kNoticePath, std::bind_front(&LoginServer::answerNotice, this)}};
}

base::HttpResponse LoginServer::answerNotice(const base::HttpRequest& request) const {
  if (!unpackNoticeRequest(bytesOf(request.body))) return {kBadRequest};
  std::lock_guard lock(mutex_);
  return binary(viewOf(packNotice(notice_, keys_.notice)));
}

bool LoginServer::keepReport(const std::string& kind, std::string_view bytes) {
  if (bytes.empty() || bytes.size() > kLargestReport) return false;
  const std::string name = std::to_string(base::clock().wallMs()) + "-" +
                           base::toHex(base::random().bytes(4)) + "." + kind;
  return reports_.keep(name, bytes);
}

// For whoever runs the service.

uint32_t LoginServer::addAccount(const LoginAccount& account, const QString& password) {
  std::lock_guard lock(mutex_);
  return accounts_.add(account, password.toUtf8());
}

std::optional<LoginAccount> LoginServer::account(uint32_t uin) {
  std::lock_guard lock(mutex_);
  return accounts_.find(uin);
}

void LoginServer::updateAccount(const LoginAccount& account) {
  std::lock_guard lock(mutex_);
  accounts_.update(account);
}

std::string LoginServer::handedOver(uint32_t uin) const {
  TlvList records;
  tickets_.addPasswordTicket(records, tickets_.begin(uin));
  return Fields::write(records).toStdString();
}

QString LoginServer::lastSmsCode(const QString& phone) const {
  std::lock_guard lock(mutex_);
  return outbox_.lastCode(phone);
}

QString LoginServer::lastPictureLetters() const {
  std::lock_guard lock(mutex_);
  return steps_.lastLetters();
}

QString LoginServer::lastQrText() const {
  std::lock_guard lock(mutex_);
  return qrCodes_.lastText();
}

void LoginServer::setNotice(Notice notice) {
  std::lock_guard lock(mutex_);
  notice_ = std::move(notice);
}

}  // namespace service
