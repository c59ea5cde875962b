#include "platform/ui/text/KeyTarget.h"

#include "platform/ui/view/Screen.h"
#include "platform/ui/view/View.h"

namespace ui {

KeyTarget* KeyTarget::current() {
  return dynamic_cast<KeyTarget*>(Screen::main().focus());
}

void KeyTarget::take(View& view) {
  Screen& screen = Screen::main();
  if (screen.focus() == &view) return;
  screen.endEditing();
  screen.focus_ = std::static_pointer_cast<View>(view.shared_from_this());
  if (Host* host = screen.host()) host->focusChanged();
}

}  // namespace ui
