#pragma once

#include "sdk/openplatform/objects/KXApiObject.h"

/// A share object on its way to or from the messenger.
struct KXApiMessage {
  enum class Type {
    none = 0,
    showRequest = 1,
    showResponse = 2,
    getRequest = 3,
    getResponse = 4,
    share = 5,
    shareResult = 6,
    shareToTovra = 7,
    shareToGroupTribe = 8,
  };

  KXApiObjectPtr object;
  Type type = Type::share;
  /// A task has tried to get its preview picture already.
  bool isAssociatedWithTask = false;

  /// For the message pasteboard. An object travels as the nearest kind that the messenger knows,
  /// without the fields of its own class.
  QByteArray archived() const;
  /// None when the bytes are damaged or foreign.
  static std::optional<KXApiMessage> fromArchive(const QByteArray& bytes);
};
