#include "service/content/ContentStore.h"

#include <sys/stat.h>

#include "base/Log.h"
#include "base/Text.h"

namespace service {

namespace fs = std::filesystem;

namespace {

bool isOpenAt(const base::File& file, const fs::path& path) {
  struct stat open {};
  struct stat named {};
  return ::fstat(file.descriptor(), &open) == 0 && ::stat(path.c_str(), &named) == 0 &&
         open.st_dev == named.st_dev && open.st_ino == named.st_ino;
}

/// Makes the name of a content survive a power cut. Its folder may be new as well.
bool syncFolders(const fs::path& content) {
  for (const fs::path& path : {content.parent_path(), content.parent_path().parent_path()}) {
    const auto folder = base::File::open(path, base::FileMode::read);
    if (!folder || !folder->sync()) return false;
  }
  return true;
}

/// Spares the temporary file: the journal has the bytes, and others who write here write the same.
bool writeInPlace(const fs::path& path, std::string_view bytes) {
  auto file = base::File::open(path, base::FileMode::readWrite);
  if (!file) {
    std::error_code ignored;
    fs::create_directories(path.parent_path(), ignored);
    file = base::File::open(path, base::FileMode::readWrite);
  }
  const auto isWhole = [&] { return file->size() == std::ssize(bytes); };
  return file && file->writeAt(0, bytes) && (isWhole() || file->truncate(std::ssize(bytes)));
}

fs::path withFolders(fs::path folder) {
  fs::create_directories(folder / "arriving");
  return folder;
}

}  // namespace

ContentStore::ContentStore(fs::path folder)
    : folder_(withFolders(std::move(folder))),
      journal_(folder_ / "journal", std::bind_front(&ContentStore::settle, this)) {}

fs::path ContentStore::path(std::string_view sha1) const {
  const std::string name = base::toHex(sha1);
  return folder_ / "whole" / name.substr(0, 2) / name;
}

fs::path ContentStore::arrivingPath(std::string_view name) const {
  return folder_ / "arriving" / base::toHex(name);
}

std::optional<int64_t> ContentStore::size(std::string_view sha1) const {
  std::error_code error;
  const auto size = fs::file_size(path(sha1), error);
  if (error) return std::nullopt;
  return static_cast<int64_t>(size);
}

std::optional<base::File> ContentStore::open(std::string_view sha1) const {
  return base::File::open(path(sha1), base::FileMode::read);
}

bool ContentStore::add(std::string_view sha1, std::string_view bytes) {
  if (has(sha1, std::ssize(bytes))) return syncFolders(path(sha1));
  if (journal_.add(sha1, bytes)) return writeInPlace(path(sha1), bytes);
  return base::replaceFile(path(sha1), bytes) && syncFolders(path(sha1));
}

bool ContentStore::settle(std::string_view sha1, std::optional<std::string_view> bytes) const {
  if (bytes && base::readFile(path(sha1)) != *bytes) {
    base::logWarning("content", "restoring " + path(sha1).string());
    if (!base::replaceFile(path(sha1), *bytes, base::Durable::process)) return false;
  }
  const auto file = open(sha1);
  return !file || (file->sync() && syncFolders(path(sha1)));
}

void ContentStore::remove(std::string_view sha1) {
  std::error_code ignored;
  journal_.remove(sha1);
  fs::remove(path(sha1), ignored);
  fs::remove_all(thumbnailPath(sha1, 0).parent_path(), ignored);
}

bool ContentStore::acceptArrived(std::string_view name, const base::File& file,
                                 std::string_view sha1) {
  if (!file.sync()) return false;
  {
    std::lock_guard lock(moveMutex_);
    if (isOpenAt(file, arrivingPath(name))) {
      std::error_code error;
      fs::create_directories(path(sha1).parent_path(), error);
      fs::rename(arrivingPath(name), path(sha1), error);
    }
  }
  return has(sha1, file.size()) && syncFolders(path(sha1));
}

fs::path ContentStore::thumbnailPath(std::string_view sha1, int side) const {
  return folder_ / "thumbnails" / base::toHex(sha1) / std::to_string(side);
}

}  // namespace service
