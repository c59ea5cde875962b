#include "sdk/link/log/UploadSource.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/Files.h"
#include "sdk/link/log/QelZip.h"
#include "sdk/link/wire/QelLog.h"

namespace qel {

namespace fs = std::filesystem;

namespace {

constexpr size_t kMostFilesOfFolder = 100;

std::vector<fs::path> filesBelow(const fs::path& folder) {
  std::vector<fs::path> files;
  std::error_code error;
  fs::recursive_directory_iterator entry(folder, fs::directory_options::skip_permission_denied,
                                         error);
  for (const fs::recursive_directory_iterator end; entry != end; entry.increment(error)) {
    if (entry->is_regular_file(error) && !entry->is_symlink(error)) files.push_back(entry->path());
  }
  if (error) return {};  // a part of the folder would pass for the whole
  std::sort(files.begin(), files.end());
  return files;
}

/// "folder.zip", or with a number when somebody has such a file.
fs::path freeArchiveName(const fs::path& folder) {
  fs::path path = folder.string() + ".zip";
  std::error_code error;
  for (int number = 2; fs::exists(fs::symlink_status(path, error)); ++number) {
    path = folder.string() + "-" + std::to_string(number) + ".zip";
  }
  return path;
}

std::optional<fs::path> pack(const fs::path& given) {
  const fs::path folder = given.has_filename() ? given : given.parent_path();
  const std::vector<fs::path> files = filesBelow(folder);
  if (files.empty() || files.size() > kMostFilesOfFolder) {
    qelError()("List fileList.size error. filePath:%s, fileList.size:%zu", folder.c_str(),
               files.size());
    return std::nullopt;
  }
  const fs::path archive = freeArchiveName(folder);
  QelZip zip;
  if (!zip.open(archive)) {
    qelError()("zip.open error. filePath:%s", folder.c_str());
    return std::nullopt;
  }
  for (const fs::path& file : files) {
    const std::string name = file.string().substr(folder.string().size());
    const bool isAdded = zip.add(file, name);
    qelError()("zip.add %s. filePath:%s, newname:%s", isAdded ? "success" : "error", file.c_str(),
               name.c_str());
  }
  if (zip.close()) return archive;
  std::error_code ignored;
  fs::remove(archive, ignored);
  return std::nullopt;
}

}  // namespace

UploadSource UploadSource::ofFile(fs::path path, int64_t size, bool isTemporary) {
  UploadSource source;
  source.path_ = std::move(path);
  source.size_ = size;
  source.isTemporary_ = isTemporary;
  return source;
}

UploadSource UploadSource::ofText(std::string text) {
  UploadSource source;
  source.size_ = static_cast<int64_t>(text.size());
  source.text_ = std::move(text);
  return source;
}

std::optional<UploadSource> UploadSource::ofPath(const fs::path& path) {
  std::error_code error;
  if (!fs::exists(path, error)) {
    qelError()("filePath doesn't exist error. filePath:%s", path.c_str());
    return std::nullopt;
  }
  const bool isFolder = fs::is_directory(path, error);
  const std::optional<fs::path> source = isFolder ? pack(path) : path;
  if (!source) return std::nullopt;
  const auto file = base::File::open(*source, base::FileMode::read);
  if (!file || file->size() < 0) {
    qelError()("open file error. file:%s", source->c_str());
    return std::nullopt;
  }
  return ofFile(*source, file->size(), isFolder);
}

UploadSource::UploadSource(UploadSource&& other) noexcept
    : path_(std::move(other.path_)),
      text_(std::move(other.text_)),
      size_(other.size_),
      isTemporary_(std::exchange(other.isTemporary_, false)) {}

UploadSource::~UploadSource() {
  std::error_code ignored;
  if (isTemporary_) fs::remove(path_, ignored);
}

std::optional<std::string> UploadSource::read(int64_t offset, size_t size) const {
  if (path_.empty()) return text_.substr(static_cast<size_t>(offset), size);
  const auto file = base::File::open(path_, base::FileMode::read);
  std::string bytes(size, '\0');
  if (!file || file->readAt(offset, bytes.data(), size) != size) {
    qelError()("open file error. file:%s, errno:%d", path_.c_str(), errno);
    return std::nullopt;
  }
  return bytes;
}

}  // namespace qel
