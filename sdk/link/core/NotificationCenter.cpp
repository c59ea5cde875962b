#include "sdk/link/core/NotificationCenter.h"

#include "sdk/link/wire/QelLog.h"

void NotificationCenter::addObserver(const std::shared_ptr<Observer>& observer,
                                     const std::string& name) {
  if (!observer) {
    qelError()("invalid observer ptr for %s", name.c_str());
    return;
  }
  {
    const std::lock_guard lock(mutex_);
    auto& observers = observers_[name];
    std::erase_if(observers, [](const auto& known) { return known.expired(); });
    observers.push_back(observer);
  }
  qelDebug()("%s is observed by %s", name.c_str(), observer->observerName());
}

void NotificationCenter::postNotification(const std::string& name, const std::any& payload) {
  std::vector<std::weak_ptr<Observer>> observers;
  {
    const std::lock_guard lock(mutex_);
    if (const auto known = observers_.find(name); known != observers_.end()) {
      observers = known->second;
    }
  }
  for (const auto& weak : observers) {
    const std::shared_ptr<Observer> observer = weak.lock();
    if (!observer) continue;
    qelDebug()("notify %s %s", observer->observerName(), name.c_str());
    observer->notify(name, payload);
  }
}
