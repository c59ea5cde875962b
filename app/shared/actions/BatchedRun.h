#pragma once

#include <functional>

#include "platform/foundation/Error.h"
#include "sdk/cloud/model/ModelTypes.h"

/// Works through a long selection in requests of a bounded size, one after the other, and goes on
/// after a failure. Nothing more is sent once another user is signed in. Main thread.
class BatchedRun {
 public:
  using Done = std::function<void(platform::Error error)>;
  /// Sends one request; `done` may be called on any thread.
  using Request = std::function<void(Done done)>;

  struct Result {
    platform::Error firstError;
    platform::Error lastError;  // of the last request
    size_t answers = 0;

    /// The last request's own text, else one of these.
    QString failureText(const QString& allFailed, const QString& someFailed) const;
  };

  /// A size of 0 means 100.
  static QList<ZelvarItemList> split(const ZelvarItemList& items, uint64_t size);
  /// Each failure is logged behind `logText`. `finished` is called once, later.
  static void start(std::vector<Request> requests, const QString& logText,
                    std::function<void(const Result&)> finished);
};
