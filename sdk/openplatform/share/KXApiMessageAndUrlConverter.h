#pragma once

#include "sdk/openplatform/objects/KXApiMessage.h"

/// Turns messages into the messenger's links and its links into messages. Main thread.
class KXApiMessageAndUrlConverter {
 public:
  struct Outgoing {
    platform::Url url;
    /// To be put on the large-data pasteboard before the link is opened.
    std::optional<QVariantMap> largeData;
  };

  /// None when the object breaks a limit or has no link form.
  static std::optional<Outgoing> urlWithMessage(const KXApiMessage& message);
  /// None for a link that is no request or result. Any app can send one: all of it is untrusted.
  static std::optional<KXApiMessage> messageWithUrl(const platform::Url& url);
  /// For an app that is handed whole messages: the one on the pasteboard, when the link refers to
  /// it. As untrusted.
  static std::optional<KXApiMessage> messageWithUrlUsedClipboard(const platform::Url& url);
};
