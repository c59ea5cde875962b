#pragma once

#include <QHash>
#include <QString>

#include "platform/foundation/Error.h"
#include "sdk/cloud/model/ZelvarErrorDomain.h"

/// The codes on which the app acts, its own and the cloud's.
namespace ZelvarErrorCode {
enum : int {
  noNetwork = 102,
  noConnection = 104,
  noSuchFolder = 1019,
  noSuchFile = 1020,
  noSuchParent = 1026,
  fileTooLarge = 1029,
  cloudIsFull = 1053,
  badName = 1088,
  tooMuchToday = 1127,
  /// An upload's connection has failed: this plus the HTTP library's code, which is below 100.
  uploadConnection = 20'000,
  sourceUnreadable = 90'000'113,
  noResponse = 90'000'200,
};
}  // namespace ZelvarErrorCode

/// The texts that the user reads for error codes. The service may replace them for the rest of this
/// run. Any thread.
class ZelvarErrorMessage {
 public:
  /// An empty text changes nothing.
  static void setErrorMessge(const QString& message, int64_t code);
  /// Null when the code has none.
  static QString errorMessgeForCode(int64_t code);
  /// The file, the day's uploads or the storage space is too large.
  static bool isErrorAboutLimit(const platform::Error& error);
  /// Another device has deleted the folder or file of the request, which lists may still show.
  static bool isGone(const platform::Error& error);
  /// The connection's own errors, as opposed to a refusal by the service: it may have done what was
  /// asked.
  static bool isUnanswered(const platform::Error& error);
};

class ZelvarErrorDesc {
 public:
  /// The built-in texts by code.
  static QHash<int64_t, QString> setupMessgeDictionary();
};

/// The error's own text, else the one of its code, else the fallback. Empty for a request that
/// ended with its login: whoever signs in next need not hear of it.
QString cloudErrorDesc(const platform::Error& error, const QString& fallback = {});
/// An error of the app. A null text takes the one of the code.
platform::Error cloudErrorWithCodeDesc(int code, const QString& description = {});
