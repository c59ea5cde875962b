#pragma once

#include <QKeyEvent>

namespace desk {

/// What the key types; null for one that types nothing, such as a shortcut.
QString typedText(const QKeyEvent& event);

}  // namespace desk
