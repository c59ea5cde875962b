#pragma once

#include <QMap>
#include <QStringList>

#include "platform/foundation/text/Url.h"

/// Small steps of the share API. Main thread.
class KXOpenApiUtility {
 public:
  /// A link that nobody can open is logged.
  static bool openURL(const platform::Url& url);

  /// Null for null.
  static QString base64EncodedStringWithUTF8String(const QString& text);
  /// Skips what is not of the alphabet; null when the rest is no whole groups.
  static QString UTF8StringWithBase64String(const QString& base64);

  static QString urlStringWithKXUinsArray(const QStringList& uins);
  /// Who of those that were asked for is online, by the presence service's answer.
  static QMap<QString, bool> dictionaryWithReturnString(const QString& answer,
                                                        const QStringList& uins);
};
