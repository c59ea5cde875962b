#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <utility>

/// A strong reference to an object that several hold.
template <class T>
using CScopePtr = std::shared_ptr<T>;

/// Tells whether the target of a call still lives, without keeping it alive: made of a shared or
/// weak pointer to it, or given out by its CScopeSource.
class CScopeHolder {
 public:
  template <class T>
  CScopeHolder(const std::weak_ptr<T>& target) : target_(target) {}
  template <class T>
  CScopeHolder(const std::shared_ptr<T>& target) : target_(target) {}

  bool expired() const { return target_.expired(); }
  /// What to hold while a call of the target runs, perhaps nothing; nullopt when it has gone.
  std::optional<std::shared_ptr<void>> Enter() const {
    std::shared_ptr<void> target = target_.lock();
    if (!target) return std::nullopt;
    return isToken_ ? nullptr : std::move(target);
  }

 private:
  friend class CScopeSource;
  std::weak_ptr<void> target_;
  /// Holding a token would not keep the target, only hide that it has gone.
  bool isToken_ = false;
};

/// Makes an object that nobody shares a safe target of queued calls: a last member, whose end turns
/// the calls still queued for the object into nothing. Such an object is destroyed on the task that
/// its calls run on, or after that task has stopped.
class CScopeSource {
 public:
  CScopeSource() = default;
  CScopeSource(const CScopeSource&) {}  // a copied object is a target of its own
  CScopeSource& operator=(const CScopeSource&) { return *this; }

  CScopeHolder Holder() const {
    CScopeHolder holder(alive_);
    holder.isToken_ = true;
    return holder;
  }
  /// From now on no queued call runs any more.
  void Invalidate() { alive_ = nullptr; }

 private:
  std::shared_ptr<void> alive_ = std::make_shared<char>();
};

/// A call that one thread hands to another's task. Runs once or several times; copies share what
/// the body has captured by reference only.
class CScopeCall {
 public:
  /// What a call answers whose target is gone.
  static constexpr int kTargetGone = 9;

  /// Runs whatever happens; the body keeps alive what it captures.
  CScopeCall(std::function<void()> body) : body_(std::move(body)) {}
  /// Runs only while the target lives. A target held by shared pointers also lives until the body
  /// has ended.
  CScopeCall(CScopeHolder target, std::function<void()> body)
      : target_(std::move(target)), body_(std::move(body)) {}

  /// 0, or kTargetGone when nothing was run.
  int operator()() const {
    const auto alive = target_ ? target_->Enter() : std::shared_ptr<void>();
    if (!alive) return kTargetGone;
    body_();
    return 0;
  }

 private:
  std::optional<CScopeHolder> target_;
  std::function<void()> body_;
};
