#include "sdk/login/engine/AuthexAlert.h"

#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/Queue.h"

void AuthexAlert::show(double delaySeconds) const {
  QVariantMap texts = {{"title", title}, {"message", message}, {"button", button}};
  if (!url.isEmpty()) texts["url"] = url;
  platform::Queue::main().after(delaySeconds, [texts] {
    platform::NotificationCenter::shared()->post(kAuthexShowAlert, {}, texts);
  });
}
