#include "service/login/SmsOutbox.h"

#include "base/Files.h"
#include "base/Log.h"

namespace service {
namespace {

constexpr int kMostGuesses = 5;
/// What clients are told: how many more a phone may get, and when to offer another.
constexpr uint16_t kMessagesLeft = 10;
constexpr uint16_t kSecondsBetween = 60;
constexpr size_t kLargestOutbox = 64 << 10;

}  // namespace

void SmsCode::renew() {
  if (guessesLeft_ > 0) return;
  digits_ = AuthexRandIntStr(6);
  guessesLeft_ = kMostGuesses;
}

bool SmsCode::count(bool isRight) {
  if (guessesLeft_ == 0) return false;
  if (!isRight) --guessesLeft_;
  return isRight;
}

bool SmsOutbox::send(SmsCode& code) {
  if (code.phone().isEmpty()) return false;
  code.renew();
  lastCodes_[code.phone()] = code.digits();
  const std::string line = QString("SMS to %1: %2").arg(code.phone(), code.digits()).toStdString();
  base::logInfo("login", "an SMS has arrived in " + file_.string());
  // An outbox that has grown too large begins anew.
  const std::string before = base::readFile(file_, kLargestOutbox).value_or("");
  if (!base::replaceFile(file_, before + line + "\n", base::Durable::process)) {
    base::logError("login", "cannot write " + file_.string());
  }
  return true;
}

QString SmsOutbox::lastCode(const QString& phone) const {
  const auto found = lastCodes_.find(LoginAccounts::plainPhone(phone));
  return found == lastCodes_.end() ? QString() : found->second;
}

void SmsOutbox::describe(SmsAllowance& allowance, const QString& phone) {
  allowance.wAvailMsgCnt = phone.isEmpty() ? 0 : kMessagesLeft;
  allowance.wTimeLimit = kSecondsBetween;
}

void SmsOutbox::describe(BoundPhone& record, const QString& phone) {
  record.sCountryCode = "86";
  record.sPhoneNo = phone.isEmpty() ? phone : phone.left(3) + "******" + phone.right(2);
  record.dwMbPhoneStatus = phone.isEmpty() ? 0 : 1;
  record.wAvailMsgCnt = phone.isEmpty() ? 0 : kMessagesLeft;
  record.wTimeLimit = kSecondsBetween;
}

}  // namespace service
