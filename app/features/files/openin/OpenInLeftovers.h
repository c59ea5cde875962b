#pragma once

#include <QStringList>

/// Copies of other apps' files that nobody has saved before the app was killed. Main thread.
namespace openin {

/// All copies that there are. Call it at the start, before another file can come.
QStringList copiesOfEarlierRuns();
/// Deletes, in the background, those that no upload of any user needs.
void removeUnneeded(const QStringList& copies);

}  // namespace openin
