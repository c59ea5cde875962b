#pragma once

/// How the hand-over of a message ended. What the user does with it there comes later, by a link.
enum class KXApiSendResult {
  failed = -1,
  sent = 0,
  notInstalled = 1,
  notSupported = 2,
  badMessageType = 3,
  noContent = 4,
  badContent = 5,
  notRegistered = 6,
  /// The preview picture is being fetched; then the message is sent.
  pending = 7,
  errorPageShown = 8,
  tovraNoText = 10000,
  tovraNoImage = 10001,
};
