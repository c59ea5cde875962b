#pragma once

#include <QVariantMap>

#include "platform/foundation/Pasteboard.h"
#include "platform/foundation/text/Url.h"

/// The URLs by which apps and the chat app address each other, and what else the transport asks of
/// the phone. Without an app id the results are null or false. Main thread.
class GabbloApiUtil {
 public:
  static inline const QString kApiVersion = QStringLiteral("1.5");
  /// The one type on all of the SDK's pasteboards.
  static inline const QString kContentType = QStringLiteral("content");

  static QString getGabbloUrl(const QString& appId, const QString& extraUrl = {});
  static QString getAppUrl(const QString& appId);
  /// Announces a record to the app.
  static QString getAppUrlWithPlatformId(const QString& appId, const QString& otherArgs = {});
  static bool isAppOpenUrl(const platform::Url& url, const QString& appId);
  static bool isAppInstalled(const QString& appId);
  static bool launchApp(const QString& appId);

  static bool isGXAppSupportApi();
  /// Of the installed chat app; empty without one.
  static QString getSDKVersion();
  static bool isiOS7plus();
  static bool is2xScreen();

  /// Invalid when there is none, or it is damaged.
  static QVariant propertyListOn(const platform::Pasteboard& board);
  /// Empty also when the property list is something else.
  static QVariantMap dictionaryOn(const platform::Pasteboard& board);
  static bool putDictionary(const platform::Pasteboard& board, const QVariantMap& dictionary);

  /// No bytes give null. The decoder takes whole groups only, and a foreign character for zero.
  static QString EncodeBase64(const QByteArray& bytes);
  static QByteArray DecodeBase64(const QString& text);
};

QString gxApi_stringByEscapingForURLArgument(const QString& text);
/// Escapes only what a URL cannot carry.
QString gxApi_stringByEscapingForURLArgumentOnly(const QString& text);
/// Both take "+" for a blank, and give null for a broken escape. The second reads "\x41" as "%41".
QString gxApi_stringByUnescapingFromURLArgument(QString text);
QString gxApi_stringByEncodeByJsonAndUrlEncode(QString text);
