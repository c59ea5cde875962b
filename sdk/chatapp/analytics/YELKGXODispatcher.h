#pragma once

#include <QStringList>
#include <optional>

#include "platform/foundation/queues/Queue.h"

/// Uploads events, one request at a time, and passes on the online configuration of the response.
/// It keeps none: what becomes of a failed event is the caller's matter. Any thread.
class YELKGXODispatcher {
 public:
  using Completion = std::function<void(bool isAccepted)>;

  static const std::shared_ptr<YELKGXODispatcher>& getInstance();

  /// Each text is the JSON object of one event. The completion runs on the dispatcher's queue.
  void send(QStringList events, Completion completion);

 private:
  /// The response's plain body; none unless the server has accepted the report.
  static std::optional<QByteArray> request(const QByteArray& json);

  const platform::Queue queue_{"HttpDispatcher"};
};
