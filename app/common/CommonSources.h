#pragma once

#include <QString>
#include <QVariantMap>
#include <functional>

/// What the common services ask of the parts of the app that stand on them. Set once, at start, by
/// whoever puts the app together; until then nobody is signed in and nothing is configured. The
/// functions are called from any thread.
struct CommonSources {
  /// Number of the signed-in user, 0 when there is none.
  std::function<int64_t()> uin;
  /// Server configuration: extensions that may be edited in an office app, separated by "|".
  std::function<QString()> officeSupportEditFormat;
  /// Server configuration of the online preview.
  std::function<QVariantMap()> filePreviewConfigDict;

  static void set(CommonSources sources);

  static int64_t currentUin();
  static QString currentOfficeSupportEditFormat();
  static QVariantMap currentFilePreviewConfigDict();
};
