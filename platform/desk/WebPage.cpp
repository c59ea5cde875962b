#include "platform/desk/WebPage.h"

#include "base/Log.h"
#include "base/Process.h"

namespace desk {
namespace {

struct Factory {
  WebPage::Maker make;
};

}  // namespace

void WebPage::setMaker(Maker maker) {
  base::shared<Factory>()->make = std::move(maker);
}

std::unique_ptr<WebPage> WebPage::make(WebPageEvents& events) {
  const Maker& make = base::shared<Factory>()->make;
  if (make) return make(events);
  base::logWarning("UI", "no browser for web views");
  return nullptr;
}

}  // namespace desk
