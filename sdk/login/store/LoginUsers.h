#pragma once

#include <QStringList>
#include <QVariantMap>
#include <mutex>

/// Who has logged in on this phone and who was the last, in the file "userLoginInfo". Any thread.
class LoginUsers {
 public:
  LoginUsers();

  void setLastLoginUserAccount(const QString& account);
  void forget(const QString& account);
  /// Null before the first login.
  QString lastLoginUserAccount() const;
  QStringList loginUserList() const;

 private:
  const QString filePath_;
  mutable std::mutex mutex_;
  QVariantMap values_;
};
