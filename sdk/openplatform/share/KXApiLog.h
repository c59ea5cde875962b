#pragma once

#include <QString>
#include <source_location>

/// A line of the share API: in the app's log, and in "KXApi.log" of the documents folder, which
/// is cut to its newer half megabyte when a run finds more than one. Main thread.
void KXApiLog(const QString& message, std::source_location place = std::source_location::current());
