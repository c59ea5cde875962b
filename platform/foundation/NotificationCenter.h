#pragma once

#include <QHash>
#include <QString>
#include <QVariantMap>
#include <concepts>
#include <functional>
#include <memory>
#include <mutex>
#include <typeindex>
#include <variant>
#include <vector>

namespace platform {

/// The object that a notification is about. Compared by identity.
class Subject {
 public:
  Subject() = default;
  Subject(std::nullptr_t) {}
  template <class T>
  Subject(const std::shared_ptr<T>& object)
      : object_(std::const_pointer_cast<std::remove_const_t<T>>(object)), type_(typeid(T)) {}
  /// Not kept alive: for a sender that posts about itself.
  template <class T>
  Subject(T* object) : Subject(std::shared_ptr<T>(std::shared_ptr<void>(), object)) {}

  /// The object, when it was posted as exactly this type; else null.
  template <class T>
  std::shared_ptr<T> as() const {
    return type_ == typeid(T) ? std::static_pointer_cast<T>(object_) : nullptr;
  }
  const void* identity() const { return object_.get(); }
  explicit operator bool() const { return object_ != nullptr; }

 private:
  std::shared_ptr<void> object_;
  std::type_index type_ = typeid(void);
};

/// Empty, or values under texts or numbers.
using UserInfo = std::variant<std::monostate, QVariantMap, QHash<int, QVariant>>;

struct Notification {
  QString name;
  Subject object;
  UserInfo userInfo;

  /// Invalid when missing.
  QVariant value(const QString& key) const;
  QVariant value(int key) const;
};

/// Hands named events from anybody to whoever observes them. Any thread.
class NotificationCenter {
 public:
  using Handler = std::function<void(const Notification&)>;

  /// The one of this program.
  static const std::shared_ptr<NotificationCenter>& shared();

  /// Runs the observers on this thread, in the order in which they came, and returns after the
  /// last. Who stops observing meanwhile is left out.
  void post(const QString& name, const Subject& object = {}, const UserInfo& userInfo = {});
  /// Like post() on the main thread; from elsewhere the observers run there later.
  void postOnMain(const QString& name, const Subject& object = {}, const UserInfo& userInfo = {});
  /// Always in a later pass of the main queue.
  void postLater(const QString& name, const Subject& object = {}, const UserInfo& userInfo = {});

 private:
  friend class Observer;
  struct Registration;

  void add(std::shared_ptr<Registration> registration);
  void remove(const std::function<bool(const Registration&)>& matches);

  std::mutex mutex_;
  std::vector<std::shared_ptr<Registration>> registrations_;
};

/// What an object observes. Make it a member, the last one: it ends with its owner. An owner that
/// lives in a shared_ptr and derives from enable_shared_from_this is kept alive while its handler
/// runs, so that other threads may post; any other owner belongs on the thread of the posts.
///
///   Observer observer_{this};
///   observer_.observe(kTaskFinished, [this](const Notification& note) { ... });
class Observer {
 public:
  Observer() : Observer(Hold()) {}
  template <class Owner>
  explicit Observer(Owner* owner) : Observer(holdOf(owner)) {}
  ~Observer() { removeAll(); }
  Observer(const Observer&) = delete;
  Observer& operator=(const Observer&) = delete;

  /// A null name means every notification, no sender means every sender. Observing twice is being
  /// told twice.
  void observe(const QString& name, NotificationCenter::Handler handler,
               const Subject& sender = {});
  void remove(const QString& name, const Subject& sender = {});
  void removeAll();

 private:
  friend class NotificationCenter;
  /// A reference that keeps the owner alive; false when the owner is already going.
  using Hold = std::function<bool(std::shared_ptr<const void>&)>;

  template <class Owner>
  static Hold holdOf(Owner* owner) {
    if constexpr (requires { owner->weak_from_this(); }) {
      return [owner](std::shared_ptr<const void>& kept) {
        const auto weak = owner->weak_from_this();
        const decltype(weak) never;
        const bool isShared = weak.owner_before(never) || never.owner_before(weak);
        kept = weak.lock();
        return kept != nullptr || !isShared;
      };
    } else {
      return {};
    }
  }
  explicit Observer(Hold hold);

  const std::shared_ptr<NotificationCenter> center_;
  const Hold hold_;
};

}  // namespace platform
