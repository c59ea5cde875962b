#pragma once

#include <QString>

#include "platform/foundation/Error.h"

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

/// The text is for people; the reason is for the log.
inline platform::Error downloadError(int code, const QString& reason, const QString& text = {}) {
  return {kDownloadErrorDomain, code, text, {{QStringLiteral("reason"), reason}}};
}
