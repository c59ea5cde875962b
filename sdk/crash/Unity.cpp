#include "sdk/crash/Unity.h"

#include "base/Process.h"
#include "sdk/crash/CrashReporter.h"

const std::shared_ptr<Unity>& Unity::sharedInstance() {
  return base::shared<Unity>();
}

void Unity::initSDK(const QString& appKey) {
  CrashReporter::sharedInstance()->installWithAppkey(appKey);
}

void Unity::addCallback(const QString& function, const QString& gameObject, const QString& key) {
  if (function.isEmpty() || gameObject.isEmpty() || key.isEmpty()) return;
  const std::lock_guard lock(mutex_);
  callbacks_[key] = {gameObject, function};
}

QStringList Unity::callbackForKey(const QString& key) const {
  const std::lock_guard lock(mutex_);
  return callbacks_.value(key);
}
