#pragma once

#include <filesystem>
#include <string>

/// Writes a zip archive, file by file. One thread at a time.
class QelZip {
 public:
  ~QelZip();

  /// False when it cannot be made; an archive that was open is closed.
  bool open(const std::filesystem::path& path);
  bool add(const std::filesystem::path& source, const std::string& entryName);
  /// False when the archive is not complete.
  bool close();

 private:
  void* archive_ = nullptr;
};
