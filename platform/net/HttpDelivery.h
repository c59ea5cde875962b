#pragma once

#include <deque>
#include <memory>
#include <mutex>

#include "platform/net/HttpClient.h"

namespace platform {

/// Brings the events of one request to its queue: one after the other in their order, exactly one
/// end, nothing after it. Every transport uses it. Any thread.
class HttpDelivery : public std::enable_shared_from_this<HttpDelivery> {
 public:
  HttpDelivery(HttpEvents events, const Queue& queue) : events_(std::move(events)), queue_(queue) {}

  void response(HttpResponse response);
  void data(QByteArray piece);
  void sent(int64_t bytes, int64_t total);
  /// The first end counts.
  void end(Error error);
  /// Nothing more is told, not even what waits already.
  void abandon();

  bool hasEnded() const;
  /// Data that the receiver has not taken yet.
  int64_t waitingBytes() const;
  /// Called once, on the receiver's queue, when it has taken all that waits.
  void whenTaken(Block block);

 private:
  struct Event {
    Block tell;
    int64_t bytes = 0;
  };

  void push(Event event, bool last = false);
  void schedule(std::unique_lock<std::mutex>& lock);
  void deliver();

  mutable std::mutex mutex_;
  HttpEvents events_;
  const Queue queue_;
  std::deque<Event> waiting_;
  int64_t waitingBytes_ = 0;
  Block taken_;
  bool scheduled_ = false;
  bool ended_ = false;
};

}  // namespace platform
