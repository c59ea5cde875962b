#include "app/features/notes/Routes.h"

#include "app/features/notes/ZVNoteEditViewController.h"
#include "app/features/notes/article/ZVArticleMarkViewController.h"
#include "app/routes/Note.h"
#include "app/routes/Routes.h"
#include "app/shared/views/transitions/CloudTransition.h"
#include "sdk/cloud/model/ZelvarNote.h"

namespace notes {
namespace {

ui::PagePtr pageFor(const ZelvarNotePtr& note) {
  if (note && note->noteType() == ZelvarNote::article) {
    return std::make_shared<ZVArticleMarkViewController>(note);
  }
  return std::make_shared<ZVNoteEditViewController>(note);
}

void openNote(ui::ViewController& from, const route::Note& route) {
  using enum CloudTransitionStyle;
  const bool isPushed = route.note && getDisplayNavigationController(from);
  displayViewController(from, pageFor(route.note), isPushed ? push : present, true);
}

}  // namespace

void addRoutes() {
  routes::add<route::Note>(openNote);
}

}  // namespace notes
