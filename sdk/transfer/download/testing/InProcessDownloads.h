#pragma once

#include "base/Executor.h"
#include "platform/net/HttpClient.h"
#include "service/content/Content.h"

/// Carries downloads from a service in the same process, for simulations. Under bad conditions
/// connections are refused, broken off or slow, and servers answer what nobody asked for;
/// randomness decides.
class InProcessDownloads final : public platform::HttpTransport {
 public:
  struct Conditions {
    /// Of a hundred requests so many meet a fault.
    unsigned faults = 0;
    base::Millis slowest{50};
    /// Where nobody listens, as requests name it in connectTo.
    QString deadAddress;
  };

  InProcessDownloads(service::Content& content, Conditions conditions)
      : content_(content), conditions_(std::move(conditions)) {}

  std::shared_ptr<platform::HttpCall> start(const platform::HttpRequest& request,
                                            platform::HttpEvents events,
                                            const platform::Queue& queue) override;
  int transfers() const { return transfers_; }

 private:
  class Transfer;

  service::Content& content_;
  const Conditions conditions_;
  const base::ExecutorPtr network_ = base::makeExecutor("network");
  int transfers_ = 0;
};
