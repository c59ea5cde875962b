#pragma once

#include <QVariantMap>

#include "platform/foundation/text/Url.h"

/// A link on its way to a handler. All of it is untrusted.
struct IncomingLink {
  platform::Url url;
  /// The opening app's options, a notification's payload, or the transition.
  QVariantMap options = {};
  bool isFromLaunch = false;
};

/// Opens the screen that a link's host names, or hands a link of another app to that app. The
/// handlers of the other schemes derive from it. Has no state; on the main thread.
class ZVSchemeHandler {
 public:
  /// The parameter with the files that were handed over, each a platform::Url inside the inbox.
  static inline const QString kFilePathKey = QStringLiteral("filepath");
  /// The parameter with the address of a web page, an http or https platform::Url.
  static inline const QString kWebUrlKey = QStringLiteral("url");

  virtual ~ZVSchemeHandler() = default;

  /// The link waits until a user is signed in and the main screen has appeared.
  virtual bool loginRequired() const { return true; }
  virtual bool openURL(const IncomingLink& link) const;

  static bool appSupportsUrlScheme(const QString& scheme);
  /// For a moment, when a partner app has come back with a sign-in.
  static void showReturnSpinner();

 protected:
  /// Keys are in lower case, values decoded.
  static QVariantMap parseQuery(const QString& query);
  /// Opens the host's screen with parameters that have come from outside. False when it refuses.
  static bool openHost(const QString& host, QVariantMap params);
  /// The same with parameters that the caller vouches for.
  static bool openHostUnchecked(const QString& host, const QVariantMap& params);

 private:
  static QVariantMap dictionaryWithURL(const IncomingLink& link);
};
