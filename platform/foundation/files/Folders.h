#pragma once

#include <QString>

namespace platform {

/// Where this phone keeps its things. One root folder is one phone: home/ belongs to the app, which
/// may empty it; what has to outlive that (defaults, keys, photos) lies beside it. Any thread.

/// The folder that ZELVAR_PHONE names, else one in the user's data folder. Nobody else may enter
/// it.
QString rootFolder();
/// For tests, and first thing at start. Each simulated program has its own.
void setRootFolder(const QString& path);

/// All of these exist.
QString documentsFolder();
QString libraryFolder();
QString cachesFolder();
/// Ends with a slash, unlike the others.
QString temporaryFolder();
/// The user's originals. Files refuses to change anything in it.
QString photosFolder();
/// Takes a folder of the user's own instead of the phone's. Right after setRootFolder().
void setPhotosFolder(const QString& path);

/// home/ may lie elsewhere in the next run: leads a stored path under its Documents to where that
/// is today. Other paths come back unchanged.
QString movedHome(const QString& storedPath);

}  // namespace platform
