#pragma once

#include <QString>
#include <utility>

#include "base/Process.h"

/// The last errors of the authorisation and of the share API, for the app to read. Main thread.
class MWOError {
 public:
  static void setLastOAuthError(int64_t code, const QString& msg) { last()->oAuth_ = {code, msg}; }
  /// Nobody sets it yet.
  static void setLastKXApiError(int64_t code, const QString& msg) { last()->kxApi_ = {code, msg}; }
  /// The texts; null before the first error.
  static QString getLastOAuthError() { return last()->oAuth_.second; }
  static QString getLastKXApiError() { return last()->kxApi_.second; }

 private:
  static std::shared_ptr<MWOError> last() { return base::shared<MWOError>(); }

  std::pair<int64_t, QString> oAuth_;
  std::pair<int64_t, QString> kxApi_;
};
