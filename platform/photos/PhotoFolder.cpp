#include "platform/photos/PhotoFolder.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "base/Clock.h"
#include "base/Digest.h"
#include "base/Files.h"
#include "base/Log.h"
#include "base/Text.h"
#include "platform/foundation/DeviceFacts.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/text/Text.h"

namespace platform::photos {
namespace {

namespace fs = std::filesystem;

constexpr int kMaxDepth = 32;
constexpr int kMaxNamesTried = 10'000;

int64_t nanoseconds(const timespec& time) {
  return time.tv_sec * int64_t{1'000'000'000} + time.tv_nsec;
}

FileVersion versionFrom(std::string relativePath, const struct stat& status) {
  return {std::move(relativePath), status.st_size, nanoseconds(status.st_mtim)};
}

/// Sets errno to EEXIST when the target is taken.
bool renameWithoutReplacing(const fs::path& from, const fs::path& to) {
  if (::renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return true;
  if (errno != EINVAL) return false;
  // Network and FUSE file systems don't know the flag. Claiming the name first does the same.
  const int claim = ::open(to.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0600);
  if (claim < 0) return false;
  ::close(claim);
  return ::rename(from.c_str(), to.c_str()) == 0;
}

/// To the target, or beside it as "name (2).jpg". Returns where the file went, or which of these
/// `stands` for it already.
std::optional<fs::path> moveToFreeName(const fs::path& from, const fs::path& target,
                                       bool (*stands)(const fs::path& from,
                                                      const fs::path& other) = nullptr) {
  fs::path to = target;
  for (int number = 2; number < kMaxNamesTried; ++number) {
    if (renameWithoutReplacing(from, to)) return to;
    if (errno != EEXIST) break;
    if (stands && stands(from, to)) return to;
    const std::string name =
        target.stem().string() + " (" + std::to_string(number) + ")" + target.extension().string();
    to.replace_filename(files::safeName(QString::fromStdString(name)).toStdString());
  }
  return std::nullopt;
}

/// By the client's clock, as in the name, and not by the disk's.
void setDate(const fs::path& path) {
  const int64_t ms = base::clock().wallMs();
  const timespec dates[] = {{0, UTIME_OMIT}, {ms / 1000, ms % 1000 * 1'000'000}};
  ::utimensat(AT_FDCWD, path.c_str(), dates, 0);
}

bool haveSameContent(const fs::path& one, const fs::path& other) {
  const auto left = base::File::open(one, base::FileMode::read);
  const auto right = base::File::open(other, base::FileMode::read);
  if (!left || !right || left->size() != right->size()) return false;
  std::string piece(base::kDigestPiece, '\0');
  std::string twin = piece;
  while (true) {
    const auto count = left->read(piece.data(), piece.size());
    if (!count || right->read(twin.data(), twin.size()) != count) return false;
    if (*count == 0) return true;
    if (std::memcmp(piece.data(), twin.data(), *count) != 0) return false;
  }
}

}  // namespace

PhotoFolder::Listing PhotoFolder::list() const {
  Listing listing;
  listBelow("", 0, listing);
  return listing;
}

void PhotoFolder::listBelow(const std::string& prefix, int depth, Listing& listing) const {
  const fs::path path = root_ / prefix;
  const std::unique_ptr<DIR, int (*)(DIR*)> folder(::opendir(path.c_str()), ::closedir);
  if (!folder) return base::logWarning("photos", "cannot list " + path.string());
  listing.folders.push_back(path);
  while (const dirent* const entry = ::readdir(folder.get())) {
    if (entry->d_name[0] == '.') continue;
    struct stat status;
    if (::fstatat(::dirfd(folder.get()), entry->d_name, &status, AT_SYMLINK_NOFOLLOW) != 0)
      continue;
    if (S_ISDIR(status.st_mode) && depth < kMaxDepth) {
      listBelow(prefix + entry->d_name + '/', depth + 1, listing);
    } else if (S_ISREG(status.st_mode) && status.st_size > 0 &&
               mediaTypeOf(entry->d_name) != MediaType::unknown) {
      listing.files.push_back(
          {versionFrom(prefix + entry->d_name, status), nanoseconds(status.st_ctim)});
    }
  }
}

std::optional<FileVersion> PhotoFolder::versionOf(const std::string& relativePath) const {
  struct stat status;
  const bool isThere = ::lstat((root_ / relativePath).c_str(), &status) == 0;
  if (!isThere || !S_ISREG(status.st_mode)) return std::nullopt;
  return versionFrom(relativePath, status);
}

QString PhotoFolder::pathOf(const FileVersion& file) const {
  const fs::path path = root_ / file.relativePath;
  const QString text = textFromUtf8(QByteArray::fromStdString(path));
  if (!text.isNull()) return text;
  const fs::path link =
      links_ / (base::toHex(base::sha1(path.string())) + path.extension().string());
  std::error_code ignored;  // as a rule it is there already
  fs::create_directories(links_, ignored);
  fs::create_symlink(path, link, ignored);
  return QString::fromStdString(link);
}

bool PhotoFolder::holds(const FileVersion& file) const {
  return versionOf(file.relativePath) == file;
}

std::optional<FileVersion> PhotoFolder::find(const fs::path& path) const {
  const std::string relative = relativePathOf(path);
  return relative.empty() ? std::nullopt : versionOf(relative);
}

std::string PhotoFolder::relativePathOf(const fs::path& path) const {
  std::error_code ignored;  // a folder that is not there has an empty path
  const fs::path relative =
      fs::weakly_canonical(path, ignored).lexically_relative(fs::canonical(root_, ignored));
  const auto isHidden = [](const fs::path& part) { return part.native().starts_with('.'); };
  return std::ranges::any_of(relative, isHidden) ? std::string() : relative.string();
}

std::optional<FileVersion> PhotoFolder::add(
    const std::string& name, const std::function<bool(const fs::path&)>& write) const {
  // Other phones may write to the same folder. A kill may have left an earlier draft.
  const fs::path draft = root_ / (".adding-" + deviceIdentifier().toStdString());
  const fs::path target = root_ / name;
  ::unlink(draft.c_str());
  std::optional<fs::path> path;
  const bool isWritten = write(draft);
  if (isWritten) setDate(draft);
  if (isWritten && base::syncPath(draft)) {
    path = moveToFreeName(draft, target, haveSameContent);
  }
  ::unlink(draft.c_str());
  if (!path) return std::nullopt;
  if (!base::syncPath(root_)) base::logWarning("photos", "cannot flush " + root_.string());
  return versionOf(path->filename());
}

bool PhotoFolder::moveToTrash(const FileVersion& file) const {
  const fs::path target = root_ / ".trash" / file.relativePath;
  std::error_code error;
  fs::create_directories(target.parent_path(), error);
  return holds(file) && moveToFreeName(root_ / file.relativePath, target);
}

}  // namespace platform::photos
