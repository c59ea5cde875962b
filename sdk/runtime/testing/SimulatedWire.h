#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <utility>

#include "base/Executor.h"
#include "sdk/runtime/testing/SimulatedNetwork.h"

namespace runtime {

/// One direction of a connection. Keeps the order, whatever becomes of the delays.
class SimulatedWire : public std::enable_shared_from_this<SimulatedWire> {
 public:
  enum class Kind { bytes, end, reset };
  using Receiver = std::function<void(Kind kind, std::string bytes)>;
  using ConditionsNow = std::function<SimulatedNetwork::Conditions()>;

  SimulatedWire(std::weak_ptr<base::Executor> executor, ConditionsNow conditions)
      : executor_(std::move(executor)), conditions_(std::move(conditions)) {}

  Receiver receiver;

  /// The number of what was put.
  uint64_t put(Kind kind, std::string bytes = "") {
    if (kind == Kind::reset) items_.clear();
    items_.emplace_back(kind, std::move(bytes));
    deliverLater();
    return ++count_;
  }
  bool hasDelivered(uint64_t number) const { return number + items_.size() <= count_; }
  /// Goes on after the conditions have changed.
  void resume() {
    for (size_t i = 0; i < items_.size(); ++i) deliverLater();
  }
  /// From now on nothing arrives.
  void forget() { forgotten_ = true; }

 private:
  bool carries() const {
    if (forgotten_) return false;
    const SimulatedNetwork::Answer answer = conditions_().answer;
    return answer != SimulatedNetwork::Answer::silent &&
           answer != SimulatedNetwork::Answer::offline;
  }
  void deliverLater() {
    const auto executor = executor_.lock();
    if (!executor) return;
    executor->postAfter(conditions_().delay, [self = shared_from_this()] { self->deliver(); });
  }
  void deliver() {
    if (items_.empty() || !carries()) return;
    auto [kind, bytes] = std::move(items_.front());
    items_.pop_front();
    if (receiver) receiver(kind, std::move(bytes));
  }

  const std::weak_ptr<base::Executor> executor_;
  const ConditionsNow conditions_;
  std::deque<std::pair<Kind, std::string>> items_;
  uint64_t count_ = 0;
  bool forgotten_ = false;
};

struct SimulatedConnection {
  std::string server;
  std::shared_ptr<SimulatedWire> up, down;
};

}  // namespace runtime
