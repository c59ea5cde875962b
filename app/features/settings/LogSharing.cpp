#include "app/features/settings/LogSharing.h"

#include "app/services/account/ShareableLog.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/desk/OpenWithMenu.h"
#include "platform/foundation/queues/Queue.h"

namespace settings {

void shareLog(ui::ViewController& over) {
  const auto offer = platform::onMain(over.weakly([&over](const QString& path) {
    if (path.isEmpty()) return ZVMessageTip::tip("今天还没有日志");
    const desk::OpenWithMenu menu{.path = path, .willSend = {}, .ended = {}};
    if (!menu.present(over)) ZVMessageTip::tip("没有可以打开日志的应用");
  }));
  platform::Queue::global().async([offer] { offer(account::shareableLogFile()); });
}

}  // namespace settings
