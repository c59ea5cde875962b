#include "service/login/SmsOutbox.h"

#include "base/Clock.h"
#include "base/Files.h"
#include "base/Log.h"

namespace service {
namespace {

constexpr int kMostGuesses = 5;
/// With five guesses for each it takes fifty years to try all codes.
constexpr size_t kMostInADay = 10;
/// Anybody may ask for a message to any number.
constexpr size_t kMostPhones = 1000;
constexpr int64_t kDayMs = 24 * 3'600'000;
/// What clients are told to wait before they offer to send another.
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
  if (messagesLeft(code.phone()) == 0) return false;
  code.renew();
  Sent& sent = sent_[code.phone()];
  sent.timesMs.push_back(base::clock().monotonicMs());
  sent.lastCode = code.digits();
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
  const auto found = sent_.find(LoginAccounts::plainPhone(phone));
  return found == sent_.end() ? QString() : found->second.lastCode;
}

void SmsOutbox::describe(SmsAllowance& allowance, const QString& phone) {
  allowance.wAvailMsgCnt = messagesLeft(phone);
  allowance.wTimeLimit = kSecondsBetween;
}

void SmsOutbox::describe(BoundPhone& record, const QString& phone) {
  record.sCountryCode = "86";
  record.sPhoneNo = phone.isEmpty() ? phone : phone.left(3) + "******" + phone.right(2);
  record.dwMbPhoneStatus = phone.isEmpty() ? 0 : 1;
  record.wAvailMsgCnt = messagesLeft(phone);
  record.wTimeLimit = kSecondsBetween;
}

uint16_t SmsOutbox::messagesLeft(const QString& phone) {
  if (phone.isEmpty()) return 0;
  const int64_t dayAgo = base::clock().monotonicMs() - kDayMs;
  if (sent_.size() >= kMostPhones && !sent_.contains(phone)) {
    std::erase_if(sent_, [&](const auto& each) {
      const std::deque<int64_t>& times = each.second.timesMs;
      return times.empty() || times.back() <= dayAgo;
    });
    if (sent_.size() >= kMostPhones) return 0;
  }
  std::deque<int64_t>& times = sent_[phone].timesMs;
  while (!times.empty() && times.front() <= dayAgo) times.pop_front();
  return static_cast<uint16_t>(kMostInADay - times.size());
}

}  // namespace service
