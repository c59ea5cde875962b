#pragma once

#include <QString>

namespace account {

/// The path of today's log for other apps, which know ".txt" but not ".log": a fresh copy beside
/// it. Null when there is no log. Works on the disk, so call it off the main thread.
QString shareableLogFile();

}  // namespace account
