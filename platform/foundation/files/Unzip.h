#pragma once

#include <QByteArray>
#include <QString>
#include <optional>
#include <vector>

namespace platform {

// Links are left out, wherever they lead, and of two files of one name the second is numbered.

/// Unpacks a zip archive over the folder, which is made when missing. Nothing is changed unless the
/// whole archive can be read, is free of names that are unreadable or lead out of the folder, and
/// unpacks to no more than the cap and 50,000 files and folders. Any thread; blocks.
bool unzip(const QString& archive, const QString& folder, int64_t cap = 256 << 20);

/// One file of the archive, without touching the disk; nullopt when it is missing, damaged or
/// larger than the cap. Any thread; blocks.
std::optional<QByteArray> readFromZip(const QString& archive, const QString& path,
                                      int64_t cap = 256 << 20);

struct ZipEntry {
  /// With its folders; that of a folder ends in "/".
  QString path;
  /// Unpacked, as the archive claims.
  int64_t size = 0;
};

/// The table of contents; nullopt when it is damaged or has a name that unzip() refuses. Any
/// thread; blocks.
std::optional<std::vector<ZipEntry>> zipEntries(const QString& archive);

}  // namespace platform
