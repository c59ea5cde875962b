#pragma once

#include <QString>

#include "base/Deployment.h"
#include "platform/foundation/records/Settable.h"

namespace account {

/// Which account signed in last, and whether the next start may resume it: not at another cloud,
/// which cannot say that it knows no such login. Both hold on a full disk, where the user defaults
/// keep their old values. Any thread.
class LastLogin {
 public:
  static LastLogin& shared();

  QString uid() const;
  int64_t type() const;
  void set(const QString& uid, int64_t type);

  /// False when it was at another cloud, as far as that is known.
  bool isOf(const base::Deployment& cloud) const;
  bool mayBeResumed() const;
  /// When the login has finished, and when it has ended.
  void allowResuming();
  void forbidResuming();

 private:
  /// Null unless the defaults still name an earlier account.
  platform::Settable<QString> unsavedUid_;
};

}  // namespace account
