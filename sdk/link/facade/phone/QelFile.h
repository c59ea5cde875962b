#pragma once

#include <QString>

#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"

/// Small operations on paths. Any thread.
namespace QelFile {

/// Null when the path has no slash.
inline QString getParentDir(const QString& path) {
  const qsizetype slash = path.lastIndexOf('/');
  return slash < 0 ? QString() : path.left(slash);
}

inline QString getPathFileName(const QString& path) {
  return path.mid(path.lastIndexOf('/') + 1);
}

inline QString docPath() {
  return platform::documentsFolder();
}

inline bool isFileExist(const QString& path) {
  return !path.isEmpty() && platform::files::exists(path);
}

/// 0 for what is missing or a folder.
inline int32_t getFileSize(const QString& path) {
  return platform::files::isFile(path) ? static_cast<int32_t>(platform::files::size(path)) : 0;
}

}  // namespace QelFile
