#include "service/login/LoginSteps.h"

#include "base/RandomSource.h"
#include "sdk/login/wire/PasswordBlock.h"
#include "sdk/login/wire/TicketTlvs.h"

namespace service {
namespace {

using Step = LoginSubCommand;
using Reply = LoginSteps::Reply;

namespace code {
constexpr uint8_t success = 0;
constexpr uint8_t wrongPassword = 1;
constexpr uint8_t needPicture = 2;
constexpr uint8_t needChallenge = 3;
constexpr uint8_t unknownAccount = 5;
constexpr uint8_t badRequest = 6;
constexpr uint8_t lapsed = 9;
constexpr uint8_t tgtExpired = 15;
constexpr uint8_t passwordTicketExpired = 16;
constexpr uint8_t needSms = 160;
constexpr uint8_t wrongSms = 163;
constexpr uint8_t needDeviceSecret = 204;
constexpr uint8_t needSmsLoginCode = 208;
constexpr uint8_t wrongSmsLoginCode = 216;
}  // namespace code

/// The opaque records.
namespace tag {
constexpr uint16_t context = 0x104;
constexpr uint16_t password = 0x106;
constexpr uint16_t tgt = 0x10A;
constexpr uint16_t account = 0x112;
constexpr uint16_t ticketBlock = 0x119;
constexpr uint16_t d2 = 0x143;
constexpr uint16_t innerBlock = 0x144;
constexpr uint16_t guid = 0x145;
constexpr uint16_t handedOver = 0x169;
constexpr uint16_t smsContext = 0x174;
constexpr uint16_t mainAccount = 0x183;
constexpr uint16_t deviceProof = 0x400;
constexpr uint16_t deviceSecret = 0x401;
constexpr uint16_t deviceSalt = 0x402;
constexpr uint16_t deviceSeed = 0x403;
}  // namespace tag

QString accountText(const TlvList& request) {
  const auto text = request.find<AuthexTlv_String>(tag::account);
  return text ? text->sString : QString();
}

Reply withTickets(TlvList block, const QByteArray& key) {
  Reply reply;
  reply.records.addBytes(tag::ticketBlock, AuthexUlvoEncrypt(Fields::write(block), key));
  return reply;
}

/// A ticket is no secret on the way; its sender must show that it has the key as well.
bool holdsKey(const TlvList& request, const QByteArray& key) {
  return AuthexUlvoDecrypt(request.bytes(tag::innerBlock), key).has_value();
}

/// What the client makes the secret of its device from.
void addDeviceSeeds(Reply& reply) {
  reply.records.addBytes(tag::deviceSalt, AuthexRandStr(8));
  reply.records.addBytes(tag::deviceSeed, AuthexRandStr(8));
}

}  // namespace

Reply LoginSteps::answer(uint32_t uin, const LoginRequestBody& body) {
  const TlvList& request = body.tlvs;
  const auto step = static_cast<Step>(body.wSubCmd);
  switch (step) {
    case Step::password:
      return password(uin, request);
    case Step::nameToUin:
      return nameToUin(request);
    case Step::checkSmsLoginAccount:
      return beginSmsLogin(request);
    case Step::exchangeByA1:
    case Step::quickLogin:
      return exchangePasswordTicket(uin, request, step == Step::quickLogin);
    case Step::exchangeByTgt:
    case Step::exchangeByD2:
      return exchangeTgt(uin, request, step == Step::exchangeByD2);
    default:
      Login* const login = logins_.find(request.bytes(tag::context));
      return login ? resume(*login, step, request) : Reply{code::lapsed};
  }
}

// The first steps.

Reply LoginSteps::password(uint32_t uin, const TlvList& request) {
  if (tickets_.open(TicketKind::password, request.bytes(tag::password))) {
    return exchangePasswordTicket(uin, request, false);
  }
  Login* const earlier = logins_.find(request.bytes(tag::context));
  if (earlier && earlier->gate == Login::smsLoginPassword) {
    const auto block = PasswordBlock::open(request.bytes(tag::password), earlier->expected);
    if (!block) return end(*earlier, {code::wrongPassword});
    earlier->request = request;
    earlier->replyKey = block->A1_Key;
    return succeed(*earlier);
  }
  // A client that was told a salt in place of the number names the account.
  const auto account = uin != 0 ? accounts_.find(uin) : accounts_.findNamed(accountText(request));
  if (!account) return {code::wrongPassword};
  Login& login = begin({.uin = account->uin, .request = request});
  return account->wrongPasswords >= kTriesBeforePicture ? askPicture(login) : checkPassword(login);
}

Reply LoginSteps::nameToUin(const TlvList& request) {
  const auto account = accounts_.findNamed(accountText(request));
  if (!account) return {code::unknownAccount};
  Reply reply;
  reply.records.add<AuthexTlv_0x113>().dwUin = account->uin;
  return reply;
}

Reply LoginSteps::beginSmsLogin(const TlvList& request) {
  const auto account = accounts_.findNamed(accountText(request));
  if (!account || account->phone.isEmpty()) return {code::unknownAccount};
  return askSmsLoginCode(begin({.uin = account->uin, .code = SmsCode(account->phone)}));
}

Reply LoginSteps::exchangePasswordTicket(uint32_t uin, const TlvList& request, bool isQuickLogin) {
  const QByteArray ticket = request.bytes(tag::password);
  const QByteArray key = tickets_.keyOf(ticket);
  const auto account = accounts_.find(uin);
  const auto login = tickets_.loginOf(TicketKind::password, ticket, uin);
  if (!account || !login || !holdsKey(request, key)) return {code::passwordTicketExpired};
  TlvList block = isQuickLogin ? TlvList() : tickets_.grant(*account, request, *login);
  tickets_.addPasswordTicket(block, *login);
  if (isQuickLogin) {
    TlvList forOtherApplication;
    tickets_.addPasswordTicket(forOtherApplication, tickets_.begin(uin));
    block.addBytes(tag::handedOver, Fields::write(forOtherApplication));
  }
  return withTickets(block, key);
}

Reply LoginSteps::exchangeTgt(uint32_t uin, const TlvList& request, bool withD2) {
  const QByteArray tgt = request.bytes(tag::tgt);
  const QByteArray d2 = request.bytes(tag::d2);
  const QByteArray key = withD2 ? AuthexMd5HashBuffer(tickets_.keyOf(d2)) : tickets_.keyOf(tgt);
  const auto account = accounts_.find(uin);
  const auto login = tickets_.loginOf(TicketKind::ticketGranting, tgt, uin);
  const bool isProven = account && login &&
                        (!withD2 || tickets_.loginOf(TicketKind::d2, d2, uin)) &&
                        holdsKey(request, key);
  if (!isProven) return {code::tgtExpired};
  return withTickets(tickets_.grant(*account, request, *login), key);
}

// The steps of a login that waits.

Reply LoginSteps::resume(Login& login, Step step, const TlvList& request) {
  const auto is = [&](Login::Gate gate, Step wanted) {
    return login.gate == gate && step == wanted;
  };
  if (is(Login::picture, Step::checkPic)) return checkPicture(login, request);
  if (is(Login::picture, Step::refreshPic)) return askPicture(login);
  if (is(Login::challenge, Step::checkChallenge)) return checkChallenge(login, request);
  if (is(Login::sms, Step::checkSmsCode)) return checkSms(login, request);
  if (is(Login::sms, Step::refreshSmsCode)) return askSms(login);
  if (is(Login::deviceSecret, Step::negotiateSecGuid)) return admitDevice(login, request);
  if (is(Login::smsLoginCode, Step::checkSmsLoginCode)) return checkSmsLoginCode(login, request);
  if (is(Login::smsLoginCode, Step::refreshSmsLoginCode)) return askSmsLoginCode(login);
  return {code::badRequest};
}

Reply LoginSteps::checkPicture(Login& login, const TlvList& request) {
  const auto typed = request.find<AuthexTlv_0x2>();
  if (!typed || typed->sCode.trimmed().toUpper() != login.expected) return askPicture(login);
  const bool needsChallenge = accounts_.find(login.uin)->wrongPasswords >= kTriesBeforeChallenge;
  return needsChallenge ? askChallenge(login) : checkPassword(login);
}

Reply LoginSteps::checkChallenge(Login& login, const TlvList& request) {
  const auto found = request.find<AuthexTlv_0x123>();
  return found && found->X == login.expected ? checkPassword(login)
                                             : end(login, {code::badRequest});
}

Reply LoginSteps::checkSms(Login& login, const TlvList& request) {
  const auto typed = request.find<AuthexTlv_0x17c>();
  const bool isRight = typed && login.code->check(typed->sSmsCode);
  return isRight ? admitDevice(login, request) : Reply{code::wrongSms};
}

Reply LoginSteps::checkSmsLoginCode(Login& login, const TlvList& request) {
  const auto typed = request.find<AuthexTlv_0x127>();
  const auto key = request.find<AuthexTlv_0x184>();
  if (!typed || !key || !login.code->check(typed->msgCode)) return {code::wrongSmsLoginCode};
  login.expected = key->sMS2;
  Reply reply = demand(login, Login::smsLoginPassword, code::success);
  reply.records.add<AuthexTlv_0x113>().dwUin = login.uin;
  return reply;
}

Reply LoginSteps::admitDevice(Login& login, const TlvList& request) {
  const QByteArray secret = request.bytes(tag::deviceSecret);
  if (secret.size() == kAuthexKeySize) {
    accounts_.admitDevice(login.uin, login.request.bytes(tag::guid), secret);
  }
  return succeed(login);
}

// The gates.

Reply LoginSteps::askPicture(Login& login) {
  const PictureCode picture = drawPictureCode();
  lastLetters_ = picture.letters;
  login.expected = picture.letters.toLatin1();
  Reply reply = demand(login, Login::picture, code::needPicture);
  auto& record = reply.records.add<AuthexTlv_0x105>();
  record.acSig = login.token;
  record.acPicData = picture.png;
  reply.records.add<AuthexTlv_0x165>();
  return reply;
}

Reply LoginSteps::askChallenge(Login& login) {
  const Challenge challenge(static_cast<uint32_t>(base::random().below(Challenge::kFarthest + 1)));
  login.expected = challenge.answer;
  Reply reply = demand(login, Login::challenge, code::needChallenge);
  reply.records.add<AuthexTlv_0x122>() = challenge.question;
  return reply;
}

Reply LoginSteps::checkPassword(Login& login) {
  LoginAccount account = accounts_.find(login.uin).value();
  const auto block = PasswordBlock::open(login.request.bytes(tag::password), account.passwordKey);
  const bool isRight =
      block && PasswordBlock::keyFor(block->passwordMd5, account.uin) == account.passwordKey;
  const int before =
      std::exchange(account.wrongPasswords, isRight ? 0 : account.wrongPasswords + 1);
  if (account.wrongPasswords != before) accounts_.update(account);
  if (!isRight) return end(login, {code::wrongPassword});
  login.replyKey = block->A1_Key;
  return account.isLocked ? checkDevice(login, account) : succeed(login);
}

Reply LoginSteps::checkDevice(Login& login, const LoginAccount& account) {
  const auto secret = accounts_.deviceSecret(login.uin, login.request.bytes(tag::guid));
  if (secret && AuthexUlvoDecrypt(login.request.bytes(tag::deviceProof), *secret)) {
    return succeed(login);
  }
  // The device that turned the lock on is known by its GUID alone, once.
  if (secret && secret->isEmpty()) {
    Reply reply = demand(login, Login::deviceSecret, code::needDeviceSecret);
    addDeviceSeeds(reply);
    return reply;
  }
  login.code = SmsCode(account.phone);
  return askSms(login);
}

Reply LoginSteps::askSms(Login& login) {
  outbox_.send(*login.code);
  Reply reply = demand(login, Login::sms, code::needSms);
  reply.records.addBytes(tag::smsContext, login.token);
  outbox_.describe(reply.records.add<AuthexTlv_0x178>(), login.code->phone());
  addDeviceSeeds(reply);
  return reply;
}

Reply LoginSteps::askSmsLoginCode(Login& login) {
  outbox_.send(*login.code);
  Reply reply = demand(login, Login::smsLoginCode, code::needSmsLoginCode);
  reply.records.add<AuthexTlv_0x126>().randData = login.token;
  reply.records.addBytes(tag::mainAccount, Fields::write(uint64_t{login.uin}));
  AuthexTlv_0x17b left;
  outbox_.describe(left, login.code->phone());
  auto& allowance = reply.records.add<AuthexTlv_0x182>();
  allowance.wMsgCnt = left.wAvailMsgCnt;
  allowance.wTimeOut = left.wTimeLimit;
  return reply;
}

LoginSteps::Login& LoginSteps::begin(Login login) {
  const QByteArray token = logins_.add(std::move(login));
  Login& kept = *logins_.find(token);
  kept.token = token;
  kept.login = tickets_.begin(kept.uin);
  return kept;
}

Reply LoginSteps::demand(Login& login, Login::Gate gate, uint8_t code) {
  login.gate = gate;
  Reply reply{code};
  reply.records.addBytes(tag::context, login.token);
  return reply;
}

Reply LoginSteps::succeed(const Login& login) {
  TlvList block = tickets_.grant(accounts_.find(login.uin).value(), login.request, login.login);
  tickets_.addPasswordTicket(block, login.login);
  return end(login, withTickets(block, login.replyKey));
}

Reply LoginSteps::end(const Login& login, Reply reply) {
  logins_.remove(QByteArray(login.token));
  return reply;
}

}  // namespace service
