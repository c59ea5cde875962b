#include "sdk/webnet/core/load/ResumableBody.h"

#include <zlib.h>

namespace webnet {

using platform::headerValue;

void ResumableBody::Part::add(QByteArrayView piece) {
  bytes += piece.size();
  sum = crc32_z(sum, reinterpret_cast<const Bytef*>(piece.data()), size_t(piece.size()));
}

bool ResumableBody::begin(const platform::HttpResponse& response) {
  seen_ = {};
  if (!first_) {
    first_ = response;
    return true;
  }
  const auto isSame = [&](const char* name) {
    return headerValue(first_->headers, name) == headerValue(response.headers, name);
  };
  const bool hasLength = !headerValue(first_->headers, "Content-Length").isNull();
  const bool isLive = headerValue(response.headers, "Content-Type").startsWith("text/event-stream");
  return first_->status == response.status && !isLive && isSame("Content-Encoding") &&
         (!hasLength || isSame("Content-Length"));
}

std::optional<QByteArray> ResumableBody::take(const QByteArray& piece) {
  const qsizetype known = std::min(piece.size(), passed_.bytes - seen_.bytes);
  seen_.add(QByteArrayView(piece).first(known));
  if (!hasCaughtUp()) return QByteArray();
  if (seen_ != passed_) return std::nullopt;
  const QByteArray fresh = known == 0 ? piece : piece.mid(known);
  seen_.add(fresh);
  passed_ = seen_;
  return fresh;
}

}  // namespace webnet
