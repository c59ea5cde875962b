#pragma once

#include "platform/ui/Object.h"
#include "sdk/openplatform/auth/LoginResult.h"
#include "sdk/openplatform/auth/MarvaneSessionDelegate.h"

/// The channel to the messenger and the social-space app: a request is an archive on a pasteboard
/// and a link that names it, and so is its answer. Main thread.
class OpenApi {
 public:
  static OpenApi& instance();

  /// The generation of the installed app; 0 without one.
  static int kxVersion();
  static int tovraVersion();
  static bool isTovraInstalled();

  void registerApp(const QString& appId, ui::Weak<MarvaneSessionDelegate> delegate);
  /// Forgets the delegate and the open request.
  void clearParam();

  /// False when the messenger cannot be asked; then MWOError tells why. Takes the place of an open
  /// request.
  bool authorizeWithPermission(const QStringList& permissions, openplatform::LoginEnded ended);
  void forgetRequest() { ended_ = {}; }

  bool sendCommandToTovra(const QString& command, const QVariantMap& params);
  /// Answered as "SendStory".
  bool shareWithTovra(const QVariantMap& data) { return sendCommandToTovra(kShare, data); }
  bool openTovra() const;

  bool canHandleOpenURL(const platform::Url& url) const;
  /// An answer counts only while our request is open: any app can send such a link.
  bool handleOpenURL(const platform::Url& url);

 private:
  static inline const QString kShare = QStringLiteral("1");

  bool refuse(const QString& reason);
  /// Opens "base/own scheme/pasteboard/suffix".
  bool send(const QString& base, const QString& suffix, bool onGeneral, const QVariantMap& request);
  std::optional<QVariantMap> takeAnswer(bool onGeneral);
  void takeAuthorisation(bool onGeneral);

  QString appId_;
  ui::Weak<MarvaneSessionDelegate> delegate_;
  openplatform::LoginEnded ended_;
  /// Sent, and not answered yet.
  QSet<QString> commands_;
  /// Of the last request on a named pasteboard.
  QString pasteboardName_;
};
