#include "app/features/clipboard/SystemText.h"

#include "platform/ui/view/Screen.h"

namespace clipboard {

QString systemText() {
  ui::Host* const host = ui::Screen::main().host();
  return host ? host->clipboardText() : QString();
}

void setSystemText(const QString& text) {
  if (ui::Host* const host = ui::Screen::main().host()) host->setClipboardText(text);
}

}  // namespace clipboard
