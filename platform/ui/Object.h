#pragma once

#include <functional>
#include <memory>
#include <string>
#include <type_traits>

namespace ui {

/// What views, pages and gestures have in common: they live on the main thread, are held by
/// std::shared_ptr, and others refer to them weakly.
class Object : public std::enable_shared_from_this<Object> {
 public:
  Object() : life_(std::make_shared<Object*>(this)) {}
  virtual ~Object() = default;
  Object(const Object&) = delete;
  Object& operator=(const Object&) = delete;

  /// The class without its namespaces, for log lines and crash reports.
  std::string className() const;

  /// The callable, made safe to keep: it does nothing once this object is gone or going, and holds
  /// the object while it runs. Can be made in constructors, to be called after them.
  template <class Call>
  auto weakly(Call call) const {
    return [life = std::weak_ptr(life_), call = std::move(call)](auto&&... values) {
      using Answer = std::invoke_result_t<const Call&, decltype(values)...>;
      const auto alive = life.lock();
      const auto kept = alive ? (*alive)->weak_from_this().lock() : nullptr;
      if (!kept) return Answer();
      return call(std::forward<decltype(values)>(values)...);
    };
  }

 private:
  template <class T>
  friend class Weak;
  std::shared_ptr<Object*> life_;
};

/// The owning pointer of an object that a shared pointer already owns.
template <class T>
std::shared_ptr<T> strong(T* object) {
  return object ? std::shared_ptr<T>(object->shared_from_this(), object) : nullptr;
}

/// Refers to a delegate or an object without keeping it: made from `this`, from a shared pointer or
/// from nothing.
template <class T>
class Weak {
 public:
  Weak() = default;
  Weak(std::nullptr_t) {}
  template <class U>
  requires std::is_convertible_v<U*, T*> && std::is_base_of_v<Object, U> Weak(U* object)
      : target_(object) {
    if (object) life_ = object->life_;
  }
  template <class U>
  requires std::is_convertible_v<U*, T*> Weak(const std::shared_ptr<U>& object)
      : target_(object.get()), other_(object) {}

  std::shared_ptr<T> lock() const {
    if (const auto alive = life_.lock()) {
      if (auto object = (*alive)->weak_from_this().lock()) return {std::move(object), target_};
      return nullptr;  // being made or destroyed
    }
    if (const auto object = other_.lock()) return {object, target_};
    return nullptr;
  }
  /// For comparing only.
  T* get() const { return life_.expired() && other_.expired() ? nullptr : target_; }
  explicit operator bool() const { return get() != nullptr; }

 private:
  T* target_ = nullptr;
  std::weak_ptr<Object*> life_;
  std::weak_ptr<void> other_;
};

}  // namespace ui
