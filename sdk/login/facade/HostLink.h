#pragma once

#include <functional>
#include <memory>

#include "platform/foundation/queues/Queue.h"

/// The way back to a delegate of the host: calls reach it later, in order, on the main queue, and
/// not at all once it is gone.
template <class Delegate>
class HostLink {
 public:
  HostLink() = default;
  explicit HostLink(std::weak_ptr<Delegate> delegate) : delegate_(std::move(delegate)) {}

  void post(std::function<void(Delegate&)> call) const {
    platform::Queue::main().async([weak = delegate_, call = std::move(call)] {
      if (const auto delegate = weak.lock()) call(*delegate);
    });
  }
  /// tell(&Delegate::didFail, code, text); the arguments are copied.
  template <class Method, class... Arguments>
  void tell(Method method, const Arguments&... arguments) const {
    post([=](Delegate& delegate) { (delegate.*method)(arguments...); });
  }
  std::shared_ptr<Delegate> lock() const { return delegate_.lock(); }

 private:
  std::weak_ptr<Delegate> delegate_;
};
