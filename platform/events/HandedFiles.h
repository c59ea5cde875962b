#pragma once

#include <QString>

namespace platform {

/// Posted on main for each file that another program hands over, before any of them is copied; a
/// large one takes seconds. Its link follows, or the other notification.
inline const QString kFileIsBeingReceived = QStringLiteral("FileIsBeingReceived");

/// Posted on main when another program has handed over a file of which no copy could be made, as on
/// a full disk, or of a folder. User info "name": the file's name, and "isFolder".
inline const QString kFileWasNotReceived = QStringLiteral("FileWasNotReceived");

}  // namespace platform
