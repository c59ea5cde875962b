#pragma once

#include <functional>
#include <utility>

#include "sdk/runtime/CXPTaskBase.h"

namespace qel {

/// Does something on a task after a time, once or again and again. Setting it anew replaces what
/// was set; it is off once it is gone. Belongs to that task.
class Alarm {
 public:
  explicit Alarm(CScopePtr<CXPTaskBase> task) : task_(std::move(task)) {}
  ~Alarm() { stop(); }
  Alarm(const Alarm&) = delete;
  Alarm& operator=(const Alarm&) = delete;

  /// The target is kept alive while the body runs; once it is gone, nothing happens.
  void once(base::Millis delay, CScopeHolder target, std::function<void()> body) {
    const auto ring = [this, body = std::move(body)] {
      call_ = 0;
      body();  // may set it anew, or end it
    };
    set(delay, std::move(target), ring, CXPTaskBase::Mode::once);
  }
  void repeat(base::Millis interval, CScopeHolder target, std::function<void()> body) {
    set(interval, std::move(target), std::move(body), CXPTaskBase::Mode::repeat);
  }
  bool isSet() const { return call_ != 0; }
  void stop() {
    if (call_ != 0) CXPTaskBase::CancelTask(task_, std::exchange(call_, 0));
  }

 private:
  void set(base::Millis delay, CScopeHolder target, std::function<void()> body,
           CXPTaskBase::Mode mode) {
    stop();
    call_ = CXPTaskBase::PushDelayTask(task_, {std::move(target), std::move(body)}, delay, mode);
  }

  const CScopePtr<CXPTaskBase> task_;
  uint32_t call_ = 0;
};

}  // namespace qel
