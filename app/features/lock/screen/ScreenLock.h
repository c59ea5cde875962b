#pragma once

#include <QString>

/// The stored screen lock of the current user. Main thread.

class ZVScreenLockEncryptUtils {
 public:
  /// What is stored in the place of the PIN. It differs from user to user.
  static QString screenLockPwdEncrypt(const QString& pin);
};

namespace lock {

bool hasPin();
bool isRightPin(const QString& pin);
/// When it can't be stored, the user is told and the lock stays as it was.
bool storePin(const QString& pin);
void removePin();

/// Those of the management page. The entry lock resets its own with them.
void resetManagementCounts();
void resetAllCounts();

/// Gives the lock up, which costs the login. A start that follows a kill finishes it.
void signOut();
/// The last run was killed in the middle of signOut().
bool isSignOutDue();

}  // namespace lock
