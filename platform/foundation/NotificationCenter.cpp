#include "platform/foundation/NotificationCenter.h"

#include <algorithm>

#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"

namespace platform {

struct NotificationCenter::Registration {
  const Observer* observer;
  Observer::Hold hold;
  QString name;
  Subject sender;
  Handler handler;
  bool removed = false;  // guarded by the centre's lock

  bool wants(const QString& posted, const Subject& object) const {
    return (name.isNull() || name == posted) && (!sender || sender.identity() == object.identity());
  }
};

QVariant Notification::value(const QString& key) const {
  const auto* map = std::get_if<QVariantMap>(&userInfo);
  return map ? map->value(key) : QVariant();
}

QVariant Notification::value(int key) const {
  const auto* map = std::get_if<QHash<int, QVariant>>(&userInfo);
  return map ? map->value(key) : QVariant();
}

const std::shared_ptr<NotificationCenter>& NotificationCenter::shared() {
  return base::shared<NotificationCenter>();
}

void NotificationCenter::post(const QString& name, const Subject& object,
                              const UserInfo& userInfo) {
  std::vector<std::shared_ptr<Registration>> wanted;
  {
    std::lock_guard lock(mutex_);
    std::copy_if(registrations_.begin(), registrations_.end(), std::back_inserter(wanted),
                 [&](const auto& registration) { return registration->wants(name, object); });
  }
  const Notification notification{name, object, userInfo};
  for (const auto& registration : wanted) {
    // An owner cannot finish dying while we hold the lock, because its observer needs it too.
    std::shared_ptr<const void> owner;
    {
      std::lock_guard lock(mutex_);
      if (registration->removed) continue;
      if (registration->hold && !registration->hold(owner)) continue;
    }
    registration->handler(notification);
  }
}

void NotificationCenter::postOnMain(const QString& name, const Subject& object,
                                    const UserInfo& userInfo) {
  if (isMainThread()) return post(name, object, userInfo);
  postLater(name, object, userInfo);
}

void NotificationCenter::postLater(const QString& name, const Subject& object,
                                   const UserInfo& userInfo) {
  Queue::main().async(
      [self = shared(), name, object, userInfo] { self->post(name, object, userInfo); });
}

void NotificationCenter::add(std::shared_ptr<Registration> registration) {
  std::lock_guard lock(mutex_);
  registrations_.push_back(std::move(registration));
}

void NotificationCenter::remove(const std::function<bool(const Registration&)>& matches) {
  std::vector<std::shared_ptr<Registration>> gone;  // their handlers are destroyed unlocked
  std::lock_guard lock(mutex_);
  const auto first =
      std::stable_partition(registrations_.begin(), registrations_.end(),
                            [&](const auto& registration) { return !matches(*registration); });
  gone.assign(first, registrations_.end());
  registrations_.erase(first, registrations_.end());
  for (const auto& registration : gone) registration->removed = true;
}

Observer::Observer(Hold hold) : center_(NotificationCenter::shared()), hold_(std::move(hold)) {}

void Observer::observe(const QString& name, NotificationCenter::Handler handler,
                       const Subject& sender) {
  center_->add(std::make_shared<NotificationCenter::Registration>(
      NotificationCenter::Registration{this, hold_, name, sender, std::move(handler)}));
}

void Observer::remove(const QString& name, const Subject& sender) {
  center_->remove([&](const auto& registration) {
    return registration.observer == this && registration.name == name &&
           (!sender || registration.sender.identity() == sender.identity());
  });
}

void Observer::removeAll() {
  center_->remove([&](const auto& registration) { return registration.observer == this; });
}

}  // namespace platform
