#pragma once

#include "app/shell/links/ZVSchemeHandler.h"

/// The chat app returns from a sign-in or a share, or launches the app with a link. Has no state;
/// on the main thread.
class ZVGabbloSchemeHandler final : public ZVSchemeHandler {
 public:
  /// The product's app id at the chat platform.
  static QString scheme();

  bool loginRequired() const override { return false; }
  bool openURL(const IncomingLink& link) const override;
};
