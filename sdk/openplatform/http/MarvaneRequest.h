#pragma once

#include <QVariantMap>

#include "platform/net/HttpClient.h"

/// One HTTP exchange with the open platform: how parameters are sent and answers read. Main thread.
struct MarvaneRequest {
  QString url;
  QByteArray method = "GET";
  /// Texts, QByteArrays and QImages. The last two are files: a POST becomes multipart, with the
  /// text under "filename" as their name, and a GET leaves them out.
  QVariantMap params;

  /// A parsed answer. With an error, it counts as a failed exchange.
  struct Parsed {
    QVariant result;
    platform::Error error;
  };
  using Loaded = std::function<void(const platform::HttpResponse&, const platform::Error&)>;
  using Progress = std::function<void(int64_t sent, int64_t total)>;
  using Connection = std::shared_ptr<platform::HttpCall>;

  platform::HttpRequest httpRequest() const;

  /// `loaded` follows once, later, unless the connection is abandoned. Any status is an answer.
  static Connection connect(const MarvaneRequest& request, Loaded loaded = {},
                            Progress progress = {});
  static Connection connectWithRequest(const platform::HttpRequest& request, Loaded loaded,
                                       Progress progress = {});
  /// Abandons the connection, if there is one.
  static void cancel(Connection& connection);

  static QString serializeURL(const QString& url, const QVariantMap& params);
  static Parsed parseJsonResponse(const QByteArray& body);
  /// UTF-8, else GB 18030.
  static QString textOf(const QByteArray& body);
};
