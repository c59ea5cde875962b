#pragma once

#include <QString>

namespace clipboard {

/// The text on the phone's own pasteboard. Main thread.
QString systemText();
void setSystemText(const QString& text);

}  // namespace clipboard
