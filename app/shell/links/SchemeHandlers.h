#pragma once

#include "app/shell/links/ZVSchemeHandler.h"

// The handlers of the schemes beside the product's own. None has state; on the main thread.

/// Opens a web link in the app's web page.
class ZVWebSchemeHandler final : public ZVSchemeHandler {
 public:
  bool openURL(const IncomingLink& link) const override;
};

/// Offers to save files that other apps have put into the inbox.
class ZVFileSchemeHandler final : public ZVSchemeHandler {
 public:
  static bool liesInInbox(const platform::Url& file);
  /// All on one page.
  static bool offer(const QVariantList& files);
};

/// The office app returns to a document: "zelvaroffice:host|key|value|key|value".
class ZVOfficeSchemeHandler final : public ZVSchemeHandler {
 public:
  bool openURL(const IncomingLink& link) const override;
};

/// Another app asks for the user's authorisation: "zelvaroauth:key=value&key=value".
class ZVOauthSchemeHandler final : public ZVSchemeHandler {
 public:
  bool openURL(const IncomingLink& link) const override;
};

/// The messenger app returns from a quick login.
class ZVKXSchemeHandler final : public ZVSchemeHandler {
 public:
  bool loginRequired() const override { return false; }
  bool openURL(const IncomingLink& link) const override;
};

/// The messenger app, or a web page in its place, returns from a share. Opens no screen.
class ZVKXShareSchemeHandler final : public ZVSchemeHandler {
 public:
  bool loginRequired() const override { return false; }
  bool openURL(const IncomingLink& link) const override;
};

/// The support's commands "sharelog" and "uploadlog". Always answers false.
class ZVCMDSchemeHandler final : public ZVSchemeHandler {
 public:
  bool loginRequired() const override { return false; }
  bool openURL(const IncomingLink& link) const override;
};
