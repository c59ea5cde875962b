#include "app/features/photos/Routes.h"

#include "app/features/photos/timeline/ZVCloudPhotosViewController.h"
#include "app/features/photos/timeline/ZVPoiEditViewController.h"
#include "app/routes/PlaceEditor.h"
#include "app/routes/Routes.h"
#include "platform/ui/pages/Steps.h"

namespace photos {

void addRoutes() {
  routes::add<route::Photos>([](ui::ViewController& from, const route::Photos& list) {
    ui::push<ZVCloudPhotosViewController>(from, list.source, list.name);
  });
  routes::add<route::PlaceEditor>([](ui::ViewController& from, const route::PlaceEditor& editor) {
    ui::push<ZVPoiEditViewController>(from,
                                      ZelvarFileList(editor.files.begin(), editor.files.end()));
  });
}

}  // namespace photos
