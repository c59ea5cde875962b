#pragma once

#include <filesystem>
#include <functional>

#include "platform/photos/Asset.h"

namespace platform::photos {

/// The folder of the user's originals, and the only code that changes anything in it. It never
/// unlinks, rewrites or replaces a file: it adds under a free name and moves into ".trash". Hidden
/// files and folders are not part of the library. Any thread.
class PhotoFolder {
 public:
  struct Listing {
    std::vector<FileVersion> files;
    /// The folder itself and all below it.
    std::vector<std::filesystem::path> folders;
  };

  explicit PhotoFolder(std::filesystem::path root) : root_(std::move(root)) {}

  /// Every picture and video that isn't empty. Links are not followed.
  Listing list() const;
  std::filesystem::path pathOf(const FileVersion& file) const { return root_ / file.relativePath; }
  /// False when the file has gone or was rewritten.
  bool holds(const FileVersion& file) const;

  /// Makes a new file whole and durable, or not at all. `write` fills the file at the given path.
  std::optional<FileVersion> add(
      const std::string& name,
      const std::function<bool(const std::filesystem::path&)>& write) const;
  /// Keeps the file's path below ".trash", so that moving it back restores the same asset.
  [[nodiscard]] bool moveToTrash(const FileVersion& file) const;

 private:
  void listBelow(const std::string& prefix, int depth, Listing& listing) const;
  std::optional<FileVersion> versionOf(const std::string& relativePath) const;

  const std::filesystem::path root_;
};

}  // namespace platform::photos
