#include "app/features/photos/Routes.h"

#include "app/features/photos/timeline/ZVCloudPhotosViewController.h"
#include "app/features/photos/timeline/ZVPoiEditViewController.h"
#include "app/routes/PlaceEditor.h"
#include "app/routes/Routes.h"
#include "platform/ui/pages/NavigationController.h"

namespace photos {
namespace {

void push(ui::ViewController& from, const ui::PagePtr& page) {
  if (ui::NavigationController* const stack = from.navigationController()) stack->push(page, true);
}

}  // namespace

void addRoutes() {
  routes::add<route::Photos>([](ui::ViewController& from, const route::Photos& list) {
    push(from, std::make_shared<ZVCloudPhotosViewController>(list.source, list.name));
  });
  routes::add<route::PlaceEditor>([](ui::ViewController& from, const route::PlaceEditor& editor) {
    push(from, std::make_shared<ZVPoiEditViewController>(
                   ZelvarFileList(editor.files.begin(), editor.files.end())));
  });
}

}  // namespace photos
