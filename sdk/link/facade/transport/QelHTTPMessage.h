#pragma once

#include <QByteArray>
#include <optional>

#include "platform/net/HttpClient.h"

/// HTTP/1.1 messages as the bodies of business requests. Any thread. The app does not use it yet.
class QelHTTPMessage {
 public:
  enum class DataType { gzip = 1, deflate = 2 };

  static QByteArray serialize(const platform::HttpRequest& request);
  /// None without a whole head. A compressed body is decoded, and null when that fails.
  static std::optional<platform::HttpResponse> parse(const QByteArray& message, const QString& url);
  /// Null when the data is empty, damaged, cut short or unreasonably large.
  static QByteArray decompressData(const QByteArray& data, DataType type);
};
