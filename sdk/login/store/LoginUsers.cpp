#include "sdk/login/store/LoginUsers.h"

#include "platform/foundation/text/Dates.h"
#include "sdk/login/store/LoginFiles.h"

namespace {

const QString kLastUser = QStringLiteral("lastUser");

}  // namespace

LoginUsers::LoginUsers()
    : filePath_(dataSafeFilePathWithName("userLoginInfo")),
      values_(readDictionaryFile(filePath_).value_or(QVariantMap())) {}

void LoginUsers::setLastLoginUserAccount(const QString& account) {
  if (account.isEmpty()) return;
  const std::lock_guard lock(mutex_);
  values_.insert(account, QVariantMap{{"loginTime", platform::now()}});
  values_.insert(kLastUser, account);
  writeDictionaryFile(filePath_, values_);
}

void LoginUsers::forget(const QString& account) {
  const std::lock_guard lock(mutex_);
  if (values_.remove(account) == 0) return;
  if (values_.value(kLastUser) == account) values_.remove(kLastUser);
  writeDictionaryFile(filePath_, values_);
}

QString LoginUsers::lastLoginUserAccount() const {
  const std::lock_guard lock(mutex_);
  return values_.value(kLastUser).toString();
}

QStringList LoginUsers::loginUserList() const {
  const std::lock_guard lock(mutex_);
  QStringList accounts = values_.keys();
  accounts.removeOne(kLastUser);
  return accounts;
}
