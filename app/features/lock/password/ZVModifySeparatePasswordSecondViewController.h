#pragma once

#include "app/features/lock/password/PasswordPage.h"

/// The second step of changing the separate password: the new one, twice. Main thread.
class ZVModifySeparatePasswordSecondViewController final : public lock::PasswordPage {
 public:
  /// With the digest of the current password.
  explicit ZVModifySeparatePasswordSecondViewController(QByteArray pwdMd5Old);

 private:
  void confirmAction() override;
  void didModify(const platform::Error& error);

  const QByteArray pwdMd5Old_;
};
