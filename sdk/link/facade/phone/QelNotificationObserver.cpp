#include "sdk/link/facade/phone/QelNotificationObserver.h"

#include "platform/events/Application.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/net/NetworkFacts.h"
#include "platform/ui/view/Screen.h"
#include "sdk/link/core/QelDataSource.h"
#include "sdk/link/facade/phone/QeliOSUtils.h"
#include "sdk/link/universal/QelUniversalSDK.h"

using namespace QELCLOUD_PROTOCAL;

QelNotificationObserver::QelNotificationObserver(const std::shared_ptr<QelUniversalSDK>& core) {
  observer_.observe(platform::kApplicationDidEnterBackground, [core](const auto&) {
    core->post({{KEY_RUNMODE, "2"}});
  });
  observer_.observe(platform::kApplicationWillEnterForeground, [core](const auto&) {
    core->post({{KEY_RUNMODE, "1"}});
  });
  observer_.observe(platform::kNetworkFactsChanged, [core](const auto&) {
    core->post({{KEY_NETWORK_STATUS, std::to_string(QeliOSUtils::getNetworkType())}});
  });
  platform::Queue::main().runHereOrAsync([weak = std::weak_ptr(core)] {
    ui::Screen::main().onInput([weak] {
      if (const auto link = weak.lock()) link->connectAtOnce();
    });
  });
}
