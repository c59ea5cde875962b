#include "platform/net/HttpDelivery.h"

namespace platform {

void HttpDelivery::response(HttpResponse response) {
  push({[this, response = std::move(response)] {
    if (events_.response) events_.response(response);
  }});
}

void HttpDelivery::data(QByteArray piece) {
  const int64_t size = piece.size();
  push({[this, piece = std::move(piece)] {
          if (events_.data) events_.data(piece);
        },
        size});
}

void HttpDelivery::sent(int64_t bytes, int64_t total) {
  push({[this, bytes, total] {
    if (events_.sent) events_.sent(bytes, total);
  }});
}

void HttpDelivery::end(Error error) {
  push({[this, error = std::move(error)] {
         // The callbacks may hold their owner; they go with the end.
         const HttpEvents last = std::exchange(events_, {});
         if (last.end) last.end(error);
       }},
       true);
}

void HttpDelivery::abandon() {
  std::deque<Event> dropped;
  std::unique_lock lock(mutex_);
  dropped.swap(waiting_);
  for (const Event& event : dropped) waitingBytes_ -= event.bytes;
  ended_ = true;
  waiting_.push_back({[this] { events_ = {}; }});
  schedule(lock);
}

bool HttpDelivery::hasEnded() const {
  std::lock_guard lock(mutex_);
  return ended_;
}

int64_t HttpDelivery::waitingBytes() const {
  std::lock_guard lock(mutex_);
  return waitingBytes_;
}

void HttpDelivery::whenTaken(Block block) {
  {
    std::lock_guard lock(mutex_);
    if (waitingBytes_ > 0) {
      taken_ = std::move(block);
      return;
    }
  }
  block();
}

void HttpDelivery::push(Event event, bool last) {
  std::unique_lock lock(mutex_);
  if (ended_) return;
  ended_ = last;
  waitingBytes_ += event.bytes;
  waiting_.push_back(std::move(event));
  schedule(lock);
}

/// Ends the lock first: the receiver's thread wakes at once and needs it.
void HttpDelivery::schedule(std::unique_lock<std::mutex>& lock) {
  const bool isScheduled = std::exchange(scheduled_, true);
  lock.unlock();
  if (!isScheduled) queue_.async([self = shared_from_this()] { self->deliver(); });
}

/// Tells what waits now, then lets others on the queue have their turn.
void HttpDelivery::deliver() {
  std::unique_lock lock(mutex_);
  for (size_t left = waiting_.size(); left > 0 && !waiting_.empty(); --left) {
    const Event event = std::move(waiting_.front());
    waiting_.pop_front();
    lock.unlock();
    event.tell();
    lock.lock();
    waitingBytes_ -= event.bytes;
  }
  const Block taken = waitingBytes_ == 0 ? std::exchange(taken_, nullptr) : nullptr;
  scheduled_ = false;
  waiting_.empty() ? lock.unlock() : schedule(lock);
  if (taken) taken();
}

}  // namespace platform
