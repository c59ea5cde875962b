#pragma once

#include <QString>

#include "platform/net/HttpClient.h"

/// Errors of the download engine itself. Those that a server names in a header have that header's
/// name as their domain, those of the connection platform::kHttpErrorDomain.
inline const QString kDownloadErrorDomain = QStringLiteral("download.error");

enum DownloadErrorCode {
  kDownloadBadUrl = -1,
  kDownloadUnknownClass = -1015,
  kDownloadNotDecoded = -1016,
  /// The disk took the file or a part of it not.
  kDownloadNotStored = -1017,
  /// What came does not fit what was asked for.
  kDownloadBadAnswer = -1018,
};

/// True in the details of an error when something came whole, but not what was asked for.
inline const QString kOtherContentKey = QStringLiteral("isOtherContent");

/// The text is for people; the reason is for the log.
inline platform::Error downloadError(int code, const QString& reason, const QString& text = {}) {
  return {kDownloadErrorDomain, code, text, {{QStringLiteral("reason"), reason}}};
}

/// Worth another attempt when somebody on the way may have answered, or cut the answer off.
inline platform::Error otherContent(bool isWorthAnotherAttempt) {
  platform::Error error =
      isWorthAnotherAttempt
          ? platform::Error{platform::kHttpErrorDomain, platform::httpConnectionLost, {}, {}}
          : downloadError(kDownloadBadAnswer, QStringLiteral("this is another content"));
  error.details.insert(kOtherContentKey, true);
  return error;
}
