#include "sdk/link/facade/login/AuthexHandOver.h"

#include <utility>

#include "platform/foundation/queues/Queue.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/login/facade/AuthexSdk_v2.h"

void AuthexHandOver::limit(int64_t tag, double seconds, const QString& timeoutUrl) {
  constexpr double kUsualLimit = 1.5;
  platform::Queue::main().after(
      seconds > 0 ? seconds : kUsualLimit, [weak = weak_from_this(), tag, timeoutUrl] {
        const auto self = weak.lock();
        if (!self || !self->block_) return;
        qelError()("quickLoginTimeout");
        self->sdk_->postResetLoginProcess_v2(tag);
        self->quickLoginEnd_v2(*self->sdk_, platform::Url(timeoutUrl), tag);
      });
}

void AuthexHandOver::quickLoginEnd_v2(AuthexSdk_v2&, const platform::Url& url, int64_t) {
  if (const Block block = std::exchange(block_, nullptr)) block(url);
}
