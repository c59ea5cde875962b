#include "sdk/link/facade/transport/QelHTTPMessage.h"

#include <QUrl>

#include "base/Inflate.h"
#include "base/Log.h"
#include "platform/foundation/text/Convert.h"

using platform::headerValue;
using platform::HttpHeaders;

namespace {

constexpr size_t kLargestBody = 64 << 20;

void setHeader(HttpHeaders& headers, const QByteArray& name, const QByteArray& value) {
  headers.removeIf(
      [&](const auto& header) { return header.first.compare(name, Qt::CaseInsensitive) == 0; });
  headers.append({name, value});
}

/// A line break in a value would begin a header of its own.
QByteArray oneLine(QByteArray text) {
  return text.replace('\r', ' ').replace('\n', ' ');
}

}  // namespace

QByteArray QelHTTPMessage::serialize(const platform::HttpRequest& request) {
  const QUrl url(request.url);
  HttpHeaders headers = request.headers;
  setHeader(headers, "Host", url.host(QUrl::FullyEncoded).toLatin1());
  if (headerValue(headers, "Accept").isNull()) headers.emplaceBack("Accept", "*/*");
  if (!request.body.isNull()) {
    setHeader(headers, "Content-Length", QByteArray::number(request.body.size()));
  }

  QByteArray target =
      url.toEncoded(QUrl::RemoveScheme | QUrl::RemoveAuthority | QUrl::RemoveFragment);
  if (!target.startsWith('/')) target.prepend('/');
  QByteArray message = oneLine(request.method) + ' ' + target + " HTTP/1.1\r\n";
  for (const auto& [name, value] : headers) message += oneLine(name + ": " + value) + "\r\n";
  return message + "\r\n" + request.body;
}

std::optional<platform::HttpResponse> QelHTTPMessage::parse(const QByteArray& message,
                                                            const QString& url) {
  const qsizetype headEnd = message.indexOf("\r\n\r\n");
  if (headEnd < 0 || !message.startsWith("HTTP/")) return std::nullopt;
  QList<QByteArray> lines = message.left(headEnd).split('\n');

  platform::HttpResponse response;
  response.url = url;
  response.status = lines.takeFirst().trimmed().split(' ').value(1).toInt();
  if (response.status <= 0) return std::nullopt;
  for (const QByteArray& line : lines) {
    const qsizetype colon = line.indexOf(':');
    if (colon > 0) response.headers.append({line.left(colon), line.mid(colon + 1).trimmed()});
  }

  response.body = message.mid(headEnd + 4);
  const QByteArray encoding = headerValue(response.headers, "Content-Encoding");
  if (encoding == "gzip") response.body = decompressData(response.body, DataType::gzip);
  if (encoding == "deflate") response.body = decompressData(response.body, DataType::deflate);
  return response;
}

QByteArray QelHTTPMessage::decompressData(const QByteArray& data, DataType type) {
  const auto plain =
      base::inflate(platform::viewOf(data), kLargestBody,
                    type == DataType::gzip ? base::Packing::gzip : base::Packing::zlib);
  if (!plain) base::logWarning("QEL", "inflate error");
  return plain ? QByteArray(plain->data(), qsizetype(plain->size())) : QByteArray();
}
