#pragma once

#include <QHash>
#include <optional>
#include <vector>

#include "app/routes/ZVSchemeHandlerDelegate.h"
#include "app/shared/views/messages/LoadingTip.h"
#include "app/shell/links/ZVSchemeHandler.h"
#include "platform/events/ApplicationDelegate.h"
#include "platform/foundation/NotificationCenter.h"

/// The one entry of all links, from outside and from within: picks the handler by the scheme. Of
/// the links that need a signed-in user, the last one waits for the main screen. Files that other
/// apps hand over all wait, and those that came together are offered together. On the main thread.
class ZVSchemeManager {
 public:
  static const std::shared_ptr<ZVSchemeManager>& sharedInstance();
  ZVSchemeManager();

  /// Makes route::Link lead here.
  static void addRoutes();
  /// Of a remote notification; invalid when it has none.
  static platform::Url linkOf(const QVariantMap& payload);

  /// False when the link opens nothing, or not yet.
  bool handleOpenURL(const platform::Url& url, bool fromLaunch, const QVariantMap& options = {});
  bool openURL(const QString& url, ZVTransitionType animation);
  void handleLaunchOptions(const platform::LaunchOptions& options);
  /// False when no link was waiting.
  bool startPendingHandler();

 private:
  struct HandedFile {
    platform::Url url;
    /// Null when it came before the sign-in.
    QString uid;
  };

  const ZVSchemeHandler& schemeHandlerWithUrl(const platform::Url& url) const;
  void fileCame();
  /// On one page, once all have come. False when there are none.
  bool offerFiles();

  const QHash<QString, std::shared_ptr<const ZVSchemeHandler>> schemeHandlers_;
  /// Serves "zelvar", and all schemes that have no handler of their own.
  const ZVSchemeHandler generalHandler_{};
  std::optional<IncomingLink> pending_;
  std::vector<HandedFile> files_;
  int filesToCome_ = 0;
  bool isOfferingFiles_ = false;
  LoadingTip receivingTip_;
  platform::Observer observer_{this};
};
