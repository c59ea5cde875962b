#pragma once

#include "sdk/openplatform/common/URLTools.h"

/// What the SDK tells about itself and the app, and its small text transforms. Main thread.
class MwApiTool {
 public:
  static constexpr auto kSDKInfoSDKVersion = "2.9";

  /// Goes with every call and every page.
  static openplatform::Fields SDKInfo();
  static QString getAppDisplayName();
  /// Whether the app declares exactly this scheme.
  static bool isRegistSchemeInfoPlistFile(const QString& scheme);
  /// Those of the app's URL type with this name.
  static QStringList schemesOfUrlType(const QString& name);

  /// The veil over a token that travels through a browser. Null for an empty key or a malformed
  /// text.
  static QString encryAccessToken(const QString& token, const QString& key);
  static QString decodeAccessToken(const QString& hex, const QString& key);
  /// 16 hex digits, fit to be a key.
  static QString random16Str();
  static QString md5(const QString& text);
  /// Spaces are skipped; null for anything else that is no pair of hex digits.
  static QByteArray dataFromHex16String(QString text);

  /// The value as a literal that is safe inside a script.
  static QString scriptLiteral(const QVariant& value);
  static void assertMainThread();
  static void showAlert(const QString& title, const QString& message,
                        const QString& button = "我知道啦");
};
