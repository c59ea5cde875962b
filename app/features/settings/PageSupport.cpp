#include "app/features/settings/PageSupport.h"

#include "app/common/text/Links.h"
#include "app/services/account/ShareableLog.h"
#include "app/shared/screens/WebViewController.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/desk/OpenWithMenu.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/NavigationController.h"

namespace settings {

void push(ui::ViewController& from, const ui::PagePtr& page) {
  auto* stack = dynamic_cast<ui::NavigationController*>(&from);
  if (!stack) stack = from.navigationController();
  page->setHidesBottomBarWhenPushed(true);
  if (stack) stack->push(page, true);
}

void pushWebPage(ui::ViewController& from, const QString& url) {
  const auto page = std::make_shared<WebViewController>();
  page->setLoadedURL(URLWithUTF8String(url));
  push(from, page);
}

void shareLog(ui::ViewController& over) {
  const auto offer = platform::onMain(over.weakly([&over](const QString& path) {
    if (path.isEmpty()) return ZVMessageTip::tip("今天还没有日志");
    const desk::OpenWithMenu menu{.path = path, .willSend = {}, .ended = {}};
    if (!menu.present(over)) ZVMessageTip::tip("没有可以打开日志的应用");
  }));
  platform::Queue::global().async([offer] { offer(account::shareableLogFile()); });
}

}  // namespace settings
