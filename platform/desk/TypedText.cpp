#include "platform/desk/TypedText.h"

namespace desk {

QString typedText(const QKeyEvent& event) {
  const Qt::KeyboardModifiers held = event.modifiers();
  // Programs that show a distant screen send AltGr as Ctrl and Alt.
  const bool isAltGr = held & (Qt::GroupSwitchModifier | Qt::AltModifier);
  if ((held & Qt::ControlModifier) && !isAltGr) return {};
  const QString text = event.text();
  if (text.isEmpty()) return {};
  // Neither half of an emoji counts as printable, nor does what joins several into one.
  const QChar first = text.at(0);
  const bool isShown =
      first.isPrint() || first.isSurrogate() || first.category() == QChar::Other_Format;
  return isShown ? text : QString();
}

}  // namespace desk
