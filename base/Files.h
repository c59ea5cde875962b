#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

namespace base {

enum class FileMode {
  read,       // must exist
  write,      // made or emptied
  append,     // made when missing
  readWrite,  // made when missing, kept as it is
};

/// An open file. Closes itself. Not for two threads at once, but for readAt().
class File {
 public:
  static std::optional<File> open(const std::filesystem::path& path, FileMode mode);
  File(File&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
  File& operator=(File&& other) noexcept {
    std::swap(descriptor_, other.descriptor_);
    return *this;
  }
  ~File();

  /// Fills as much as there is; 0 at the end, nullopt on an error.
  std::optional<size_t> read(char* to, size_t size) const;
  std::optional<size_t> readAt(int64_t offset, char* to, size_t size) const;
  [[nodiscard]] bool write(std::string_view bytes) const;
  [[nodiscard]] bool writeAt(int64_t offset, std::string_view bytes) const;
  [[nodiscard]] bool truncate(int64_t size) const;
  bool seek(int64_t offset) const;
  /// -1 on an error.
  int64_t size() const;
  /// Until the bytes lie on the disk.
  [[nodiscard]] bool sync() const;
  int descriptor() const { return descriptor_; }

 private:
  explicit File(int descriptor) : descriptor_(descriptor) {}
  int descriptor_ = -1;
};

/// Until the file lies on the disk, or the names in the folder.
[[nodiscard]] bool syncPath(const std::filesystem::path& path);

/// nullopt when the file is missing, unreadable or larger than the cap.
std::optional<std::string> readFile(const std::filesystem::path& path, size_t cap = 1 << 30);

/// For content that will take the place of the file when it is complete. Short, because the file's
/// own name may be as long as the disk allows.
std::filesystem::path unusedNameBeside(const std::filesystem::path& path);

/// What a replacement has to survive: the death of this program, or of the machine.
enum class Durable { process, machine };

/// Puts the bytes in place of the whole file in one step: whoever reads sees the old or the new
/// content, never a mixture. Missing folders are made. Only this user can read the result.
[[nodiscard]] bool replaceFile(const std::filesystem::path& path, std::string_view bytes,
                               Durable durable = Durable::machine);

/// Before a program deletes what it finds in its folder: a copy may have a link in the folder's
/// place, and what lies behind that is somebody else's. The link goes.
void dropLink(const std::filesystem::path& folder);

}  // namespace base
