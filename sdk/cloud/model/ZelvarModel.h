#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>
#include <atomic>
#include <mutex>
#include <thread>
#include <type_traits>

#include "platform/foundation/records/Model.h"
#include "platform/foundation/records/Record.h"
#include "sdk/cloud/model/ModelTypes.h"

/// Root of everything that the cloud SDK hands to the app: a data holder that is archived, copied
/// and printed by its table of fields. Responses are written into models that screens show, so
/// every field may be read and written from any thread. A new model holds zeros and nulls.
///
///   class ZVCityTag : public ZelvarTag {
///     ZELVAR_MODEL(ZVCityTag, ZelvarTag);
///     ZELVAR_FIELD(int64_t, count, setCount);
///   };
///   const platform::RecordTable& ZVCityTag::fields() {  // with ModelTable.h
///     return cloud::tableOf<ZVCityTag>();
///   }
class ZelvarModel : public platform::Record, public platform::Model {
 public:
  static const platform::RecordTable& fields();

 protected:
  /// Held only to copy one value in or out. One byte, because a list holds 100,000 models.
  class FieldLock {
   public:
    void lock() {
      while (held_.test_and_set(std::memory_order_acquire)) std::this_thread::yield();
    }
    void unlock() { held_.clear(std::memory_order_release); }

   private:
    std::atomic_flag held_;
  };

  template <class Value>
  Value read(const Value& field) const {
    const std::lock_guard lock(lock_);
    return field;
  }
  /// The old value dies with the argument, after the lock is released.
  template <class Value>
  void write(Value& field, Value value) const {
    const std::lock_guard lock(lock_);
    using std::swap;
    swap(field, value);
  }

  mutable FieldLock lock_;
};

/// A new model of the same class with the same values; nested models are shared, not copied.
template <std::derived_from<ZelvarModel> T>
std::shared_ptr<T> copyOf(const T& model) {
  return std::static_pointer_cast<T>(model.copied());
}

namespace cloud {

/// A null id, key or name equals nothing.
template <class Text>
bool sameIdentity(const Text& one, const Text& other) {
  return !one.isNull() && !other.isNull() && one == other;
}

/// A field enters its class's table under the source line that declares it, so it is named once.
template <int line>
using Line = std::integral_constant<int, line>;
/// In lines: how far below ZELVAR_MODEL the table looks.
inline constexpr int longestModel = 128;

template <auto getter, auto setter>
struct Accessors {
  const char* key;
};

}  // namespace cloud

/// Opens a model class.
#define ZELVAR_MODEL(Class, BaseClass)                        \
 public:                                                      \
  using Self = Class;                                         \
  using Base = BaseClass;                                     \
  static const platform::RecordTable& fields();               \
  const platform::RecordTable& recordTable() const override { \
    return fields();                                          \
  }                                                           \
  static void fieldAt(); /* hides those of the base */        \
  static constexpr const char* className = #Class;            \
  static constexpr int firstLine = __LINE__

/// Enters a pair of accessors into the table. The key is a stored format.
#define ZELVAR_KEY(key, getter, setter)                         \
 public:                                                        \
  static constexpr auto fieldAt(cloud::Line<__LINE__>) {        \
    return cloud::Accessors<&Self::getter, &Self::setter>{key}; \
  }                                                             \
  static_assert(__LINE__ - firstLine < cloud::longestModel)

/// A field whose key is not made of its getter's name.
#define ZELVAR_FIELD_AS(key, Type, getter, setter)             \
 private:                                                      \
  mutable Type getter##_{}; /* caches are filled on reading */ \
                                                               \
 public:                                                       \
  Type getter() const {                                        \
    return read(getter##_);                                    \
  }                                                            \
  void setter(Type value) {                                    \
    write(getter##_, std::move(value));                        \
  }                                                            \
  ZELVAR_KEY(key, getter, setter)

/// A field with its getter and setter, archived under the getter's name behind an underscore.
#define ZELVAR_FIELD(Type, getter, setter) ZELVAR_FIELD_AS("_" #getter, Type, getter, setter)
