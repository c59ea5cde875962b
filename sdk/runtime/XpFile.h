#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace xp::io {

enum class eSeekWhence { start, current, end };

/// A file read and written piece by piece through a buffer. Closes itself. One thread at a time.
class CFile {
 public:
  /// The modes of fopen: "rb", "ab", "wb+"... False when this object has a file already.
  bool Open(const std::string& path, const char* mode);
  /// False when bytes that were written before could not be stored.
  bool Close();

  // -1 when no file is open.
  int64_t Read(char* buffer, int64_t size);
  /// Appends up to so many bytes to the text.
  int64_t Read(std::string& text, int64_t size);
  int64_t Write(std::string_view bytes);
  int64_t GetPos() const;
  int64_t GetSize() const;

  bool Seek(int64_t offset, eSeekWhence whence);
  bool SetSize(int64_t size);
  bool Flush();

  /// The path given to Open.
  const std::string& GetFileName() const { return path_; }
  /// The path up to its last slash.
  std::string GetFolderName() const;

  static std::string GetFileName(std::string_view path);
  static bool Stat(const std::string& path, struct stat& info);
  static bool IsExisted(const std::string& path);
  static bool Remove(const std::string& path);

 private:
  struct Closer {
    void operator()(std::FILE* file) const { std::fclose(file); }
  };
  std::string path_;
  std::unique_ptr<std::FILE, Closer> file_;
};

/// Folders. Any thread.
class CDirectory {
 public:
  enum Kinds { kFiles = 1, kFolders = 2, kHidden = 4 };

  static bool IsExisted(const std::string& path) { return CFile::IsExisted(path); }
  static bool IsDir(const std::string& path);
  /// Makes the folder and those above it. False when it exists.
  static bool Create(const std::string& path);
  /// The paths below the folder in the order of their bytes, so many levels deep; 0 is all. False
  /// when the folder cannot be read.
  static bool List(const std::string& path, std::vector<std::string>& names, int depth, int kinds);
};

}  // namespace xp::io
