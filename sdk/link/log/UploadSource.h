#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

namespace qel {

/// What one log upload sends: a file, or a short text. Made and read on a worker task.
class UploadSource {
 public:
  /// The file goes with the object when it was only made for the upload.
  static UploadSource ofFile(std::filesystem::path path, int64_t size, bool isTemporary);
  static UploadSource ofText(std::string text);
  /// A file as it is, or a folder packed into an archive. nullopt when it cannot be read.
  static std::optional<UploadSource> ofPath(const std::filesystem::path& path);

  UploadSource(UploadSource&& other) noexcept;
  UploadSource& operator=(UploadSource&&) = delete;
  ~UploadSource();

  int64_t size() const { return size_; }
  /// Exactly the bytes; nullopt when the file cannot give them any more.
  std::optional<std::string> read(int64_t offset, size_t size) const;

 private:
  UploadSource() = default;

  std::filesystem::path path_;
  std::string text_;
  int64_t size_ = 0;
  bool isTemporary_ = false;
};

}  // namespace qel
