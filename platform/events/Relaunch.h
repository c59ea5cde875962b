#pragma once

#include <QStringList>

namespace platform {

/// Posted on main. Whoever runs the program ends it and starts it again: main(), or a test.
inline const QString kRelaunchRequested = QStringLiteral("RelaunchRequested");

/// The app is not told that it terminates, so it saves nothing more. On the main thread.
void requestRelaunch();

/// Puts a new run of a program in the place of this process, under the same process id and with
/// none of its files open. The first argument is the program's path. Returns only on failure.
void replaceProcess(const QStringList& arguments);

}  // namespace platform
