#include "sdk/link/core/QelContext.h"

#include "sdk/link/core/QelTaskManager.h"

QelContext::QelContext() = default;

QelContext::~QelContext() {
  tearDown();
}

std::shared_ptr<QelLogin> QelContext::login() const {
  const std::lock_guard lock(lock_);
  return loginManager_;
}

void QelContext::setLogin(std::shared_ptr<QelLogin> login) {
  // The old one goes after the lock: its end may ask for the new one.
  const std::lock_guard lock(lock_);
  loginManager_.swap(login);
}

void QelContext::tearDown() {
  // Nobody may call a manager that is going.
  if (task) task->Stop();
  if (taskManager) taskManager->stopAll();

  setLogin(nullptr);
  static_cast<QelManagers&>(*this) = {};
}
