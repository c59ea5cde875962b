#include "service/login/Registration.h"

#include <QRegularExpression>

namespace service {
namespace {

struct Refusal {
  uint8_t code;
  const char* notice;
};
constexpr Refusal kNameTaken{2, "该帐号已被注册。"};
constexpr Refusal kBadName{16, "该帐号不可用。"};
constexpr Refusal kBadPhone{16, "手机号码无效。"};
constexpr Refusal kPhoneTaken{16, "该手机号码已被注册。"};
constexpr Refusal kNoPhoneProven{16, "请先验证手机号码。"};
constexpr Refusal kWrongCode{118, "验证码错误。"};
constexpr Refusal kBadPassword{126, "密码须为6到16个字符。"};

bool refuse(RegisterCmd& command, const Refusal& refusal) {
  command.cReplayCode = refusal.code;
  command.noticeInfo = QString::fromUtf8(refusal.notice);
  return true;
}

bool isPhone(const QString& text) {
  static const QRegularExpression pattern("\\A[0-9]{5,20}\\z");
  return pattern.match(text).hasMatch();
}

template <class Command, class Step>
QByteArray serve(Registration& service, Step step, const QByteArray& request) {
  Command command;
  return (service.*step)(command, request) ? command.encodeResponse() : QByteArray();
}

}  // namespace

QByteArray Registration::answer(const QByteArray& request) {
  switch (RegisterCmd::preview(request).value_or(RegisterCmd::Preview()).wCmd) {
    case 0x7:
      return serve<RegisterCmd_0x7>(*this, &Registration::checkName, request);
    case 0x1:
      return serve<RegisterCmd_0x1>(*this, &Registration::takePhone, request);
    case 0xa:
      return serve<RegisterCmd_0xa>(*this, &Registration::takePhone, request);
    case 0x4:
      return serve<RegisterCmd_0x4>(*this, &Registration::sendAgain, request);
    case 0x5:
      return serve<RegisterCmd_0x5>(*this, &Registration::checkCode, request);
    case 0x6:
      return serve<RegisterAccountCmd>(*this, &Registration::createAccount, request);
    default:
      return {};
  }
}

bool Registration::checkName(RegisterCmd_0x7& command, const QByteArray& request) {
  if (!command.decodeRequest(request)) return false;
  return !accounts_.findNamed(command.queryStr) || refuse(command, kNameTaken);
}

bool Registration::takePhone(RegisterCmd_0x1& command, const QByteArray& request) {
  if (!command.decodeRequest(request)) return false;
  PhoneProof code(LoginAccounts::plainPhone(command.phoneNo));
  if (!isPhone(code.phone())) return refuse(command, kBadPhone);
  if (accounts_.findNamed(code.phone())) return refuse(command, kPhoneTaken);
  outbox_.send(code);
  command.tokenData = codes_.add(code);
  return true;
}

bool Registration::sendAgain(RegisterCmd_0x4& command, const QByteArray& request) {
  if (!command.decodeRequest(request)) return false;
  SmsCode* const code = codes_.find(command.tokenData);
  if (!code) return refuse(command, kNoPhoneProven);
  outbox_.send(*code);
  return true;
}

bool Registration::checkCode(RegisterCmd_0x5& command, const QByteArray& request) {
  openWithCode(command, command.msgCode, request);
  return true;
}

bool Registration::createAccount(RegisterAccountCmd& command, const QByteArray& request) {
  PhoneProof* const proof = openWithCode(command, command.msgCode, request);
  if (!proof) return true;
  const bool bySms = command.cSmsVerifyLoginFlag == 1;
  const qsizetype length = bySms ? command.mPassWord.size() : command.userPwd.size();
  if (!LoginAccounts::takesPassword(length)) return refuse(command, kBadPassword);

  const QByteArray password = bySms ? command.mPassWord : command.userPwd.toUtf8();
  if (!addAccount(command, *proof, password)) return true;
  command.llUin = proof->account;
  command.freeSigData = AuthexRandStr(kAuthexKeySize);
  if (bySms) command.ddwMUin = proof->account;
  return true;
}

bool Registration::addAccount(RegisterAccountCmd& command, PhoneProof& proof,
                              const QByteArray& password) {
  // A client that has lost the answer asks again, often with another password.
  const auto isTaken = [&](const QString& name) {
    const auto owner = accounts_.findNamed(name);
    return owner && owner->uin != proof.account;
  };
  const QString phone = proof.phone();
  if (isTaken(phone)) return !refuse(command, kPhoneTaken);

  // Somebody else's phone number is no name.
  const QString asPhone = LoginAccounts::plainPhone(command.regAccount);
  const QString name = asPhone == phone ? QString() : command.regAccount;
  if (!name.isEmpty() && (isPhone(asPhone) || isTaken(name))) {
    return !refuse(command, kBadName);
  }
  proof.account = accounts_.add({.uin = proof.account,
                                 .name = name,
                                 .phone = phone,
                                 .nickname = command.userNick,
                                 .hasPassword = command.cSmsVerifyLoginFlag != 1,
                                 .isLocked = command.dwOpenDevLockFlag != 0},
                                password);
  accounts_.admitDevice(proof.account, command.mGuid, "");
  return true;
}

PhoneProof* Registration::openWithCode(RegisterCmd& command, QString& msgCode,
                                       const QByteArray& request) {
  const QByteArray token = RegisterCmd::preview(request)->tokenData;
  PhoneProof* const code = codes_.find(token);
  if (!code) {
    refuse(command, kNoPhoneProven);
    return nullptr;
  }
  // Together they choose the key of the body.
  command.tokenData = token;
  msgCode = code->digits();
  if (code->count(command.decodeRequest(request))) return code;
  refuse(command, kWrongCode);
  return nullptr;
}

}  // namespace service
