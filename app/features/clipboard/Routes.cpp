#include "app/features/clipboard/Routes.h"

#include "app/features/clipboard/ClipboardViewController.h"
#include "app/routes/Clipboard.h"
#include "app/routes/Routes.h"
#include "platform/ui/pages/NavigationController.h"

namespace clipboard {

void addRoutes() {
  routes::add<route::Clipboard>([](ui::ViewController& from, const route::Clipboard&) {
    from.navigationController()->push(std::make_shared<ClipboardViewController>(), true);
  });
}

}  // namespace clipboard
