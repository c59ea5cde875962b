#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

#include "base/Clock.h"

/// What can happen on a descriptor. They join to masks.
namespace XPEvent {
constexpr int kTimeout = 1;
constexpr int kRead = 2;
constexpr int kWrite = 4;
constexpr int kError = 8;
constexpr int kAll = 255;
}  // namespace XPEvent

/// The event pump of an I/O task: who wants to hear what about which descriptor. Only the task's
/// thread touches it. Whoever drives that thread finds out what is ready and hands it to Dispatch.
class xpfe {
 public:
  /// More descriptors than this are refused.
  static constexpr size_t kMost = 63;
  /// Destroyed together with what it holds once the descriptor has no wanted events left.
  using Callback = std::function<void(int events)>;

  // 0, or a number of errno.

  /// Wanted events go once they have fired, unless they are in persist.
  int Add(int64_t descriptor, int events, int persist, Callback callback);
  /// One call: with what fired, or with the time-out.
  int AddOnce(int64_t descriptor, int events, base::Millis timeout, Callback callback);
  int Set(int64_t descriptor, int events);
  int Unset(int64_t descriptor, int events);
  bool IsAdded(int64_t descriptor) const { return Find(descriptor) != nullptr; }

  // For the driver.

  struct Event {
    int64_t descriptor;
    int events;
  };
  /// The descriptors and what is wanted of each.
  void CollectWanted(std::vector<Event>& wanted) const;
  std::optional<int64_t> NextDeadlineUs() const;
  /// Calls back about what is ready, and about deadlines that have passed. Answers how many.
  size_t Dispatch(std::span<const Event> ready);
  /// Called whenever something else is wanted.
  void SetOnChange(std::function<void()> onChange) { onChange_ = std::move(onChange); }
  /// Held by the thread that drives the pump, from its start to its end.
  std::mutex& Driver() { return driver_; }

 private:
  struct Item {
    int64_t descriptor;
    int events;
    int persist;
    std::optional<int64_t> deadlineUs;
    uint64_t serial;
    std::shared_ptr<const Callback> callback;
  };

  int Insert(Item item);
  void Remove(int64_t descriptor);
  Item* Find(int64_t descriptor);
  const Item* Find(int64_t descriptor) const;
  void Changed() const;

  std::vector<Item> items_;  // by descriptor
  uint64_t lastSerial_ = 0;
  std::mutex driver_;
  std::function<void()> onChange_;
};
