#pragma once

#include <QString>
#include <filesystem>
#include <map>

#include "sdk/login/wire/VerificationTlvs.h"
#include "service/login/LoginAccounts.h"

namespace service {

/// A code of six digits that a user is to read from an SMS. It counts only once it has been sent,
/// and a few wrong guesses spend it.
class SmsCode {
 public:
  explicit SmsCode(QString phone) : phone_(std::move(phone)) {}

  const QString& phone() const { return phone_; }
  const QString& digits() const { return digits_; }
  /// Counts the guess if it is wrong.
  bool check(const QString& guess) { return count(guess == digits_); }
  /// For a guess that the caller has compared.
  bool count(bool isRight);
  /// Draws new digits unless the present ones still count.
  void renew();

 private:
  QString phone_;
  QString digits_;
  int guessesLeft_ = 0;
};

/// The cloud at home has no carrier: an SMS is a line in a private file, where the person who runs
/// it reads the code. One thread at a time.
class SmsOutbox {
 public:
  explicit SmsOutbox(std::filesystem::path file) : file_(std::move(file)) {}

  /// False for no phone.
  bool send(SmsCode& code);
  /// Null when nothing has gone to the phone since the start.
  QString lastCode(const QString& phone) const;

  static void describe(SmsAllowance& allowance, const QString& phone);
  /// Hides the middle of the number.
  static void describe(BoundPhone& record, const QString& phone);

 private:
  const std::filesystem::path file_;
  std::map<QString, QString> lastCodes_;  // by phone
};

}  // namespace service
