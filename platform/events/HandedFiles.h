#pragma once

#include <QString>

namespace platform {

/// Posted on main before a file is copied that another program has handed over; a large one takes
/// seconds. Its link follows, or the other notification.
inline const QString kFileIsBeingReceived = QStringLiteral("FileIsBeingReceived");

/// Posted on main when another program has handed over a file of which no copy could be made, as on
/// a full disk. User info "name": the file's name.
inline const QString kFileWasNotReceived = QStringLiteral("FileWasNotReceived");

}  // namespace platform
