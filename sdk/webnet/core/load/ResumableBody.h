#pragma once

#include "platform/net/HttpClient.h"

namespace webnet {

/// Lets a body that broke off go on with the same one from another server: its beginning is
/// compared with what the client has, and left out. For one thread at a time.
class ResumableBody {
 public:
  /// The response whose body comes next. False when it cannot go on with the one that broke off.
  bool begin(const platform::HttpResponse& response);
  /// What is new in the piece; nullopt when the bodies differ.
  std::optional<QByteArray> take(const QByteArray& piece);
  /// False while a part of what the client has is still to come again.
  bool hasCaughtUp() const { return seen_.bytes == passed_.bytes; }

 private:
  struct Part {
    qsizetype bytes = 0;
    unsigned long sum = 0;
    void add(QByteArrayView piece);
    bool operator==(const Part&) const = default;
  };

  std::optional<platform::HttpResponse> first_;
  Part passed_;  // on to the client
  Part seen_;    // of the present response
};

}  // namespace webnet
