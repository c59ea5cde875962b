#pragma once

#include <QString>
#include <deque>
#include <filesystem>
#include <map>

#include "sdk/login/wire/VerificationTlvs.h"
#include "service/login/LoginAccounts.h"

namespace service {

/// A code of six digits that a user is to read from an SMS. A few wrong guesses spend it.
class SmsCode {
 public:
  explicit SmsCode(QString phone);

  const QString& phone() const { return phone_; }
  const QString& digits() const { return digits_; }
  /// Counts the guess if it is wrong.
  bool check(const QString& guess) { return count(guess == digits_); }
  /// For a guess that the caller has compared.
  bool count(bool isRight);

 private:
  QString phone_;
  QString digits_;
  int guessesLeft_ = 5;
};

/// The cloud at home has no carrier: an SMS is a line in a private file and in the log, where the
/// person who runs it reads the code. One thread at a time.
class SmsOutbox {
 public:
  explicit SmsOutbox(std::filesystem::path file) : file_(std::move(file)) {}

  /// False for no phone, and for one that has had too many in the last hour.
  bool send(const SmsCode& code);
  /// Null when nothing has gone to the phone since the start.
  QString lastCode(const QString& phone) const;

  void describe(SmsAllowance& allowance, const QString& phone);
  /// Hides the middle of the number.
  void describe(BoundPhone& record, const QString& phone);

 private:
  struct Sent {
    std::deque<int64_t> timesMs;
    QString lastCode;
  };
  uint16_t messagesLeft(const QString& phone);

  const std::filesystem::path file_;
  std::map<QString, Sent> sent_;
};

}  // namespace service
