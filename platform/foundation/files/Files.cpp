#include "platform/foundation/files/Files.h"

#include <dirent.h>
#include <fcntl.h>
#include <linux/openat2.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <QFile>
#include <QMimeDatabase>
#include <algorithm>
#include <array>
#include <climits>
#include <filesystem>
#include <set>

#include "base/CopyFile.h"
#include "base/Digest.h"
#include "base/Log.h"
#include "base/Text.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/text/Convert.h"
#include "platform/foundation/text/Text.h"

namespace platform::files {
namespace {

namespace fs = std::filesystem;

constexpr qsizetype kMostNameBytes = 255;

fs::path toPath(const QString& path) {
  return fs::path(QFile::encodeName(path).toStdString());
}

std::optional<struct stat> statusOf(const QString& path, bool followLinks) {
  const QByteArray name = QFile::encodeName(path);
  struct stat status {};
  const int result =
      followLinks ? ::stat(name.constData(), &status) : ::lstat(name.constData(), &status);
  return result == 0 ? std::optional(status) : std::nullopt;
}

bool isBelow(const fs::path& path, const fs::path& folder) {
  const auto [inFolder, inPath] =
      std::mismatch(folder.begin(), folder.end(), path.begin(), path.end());
  return inFolder == folder.end();
}

enum class Links { asThemselves, followed };

/// Most paths hold no link, so that their text says where they lead.
bool isWithoutLinks(const fs::path& path) {
  open_how how{};
  how.flags = O_PATH | O_CLOEXEC;
  how.resolve = RESOLVE_NO_SYMLINKS;
  const long descriptor = ::syscall(SYS_openat2, AT_FDCWD, path.c_str(), &how, sizeof how);
  return descriptor >= 0 && ::close(static_cast<int>(descriptor)) == 0;
}

/// The system resolves what exists in one step, where the library asks about every part of the
/// path.
fs::path resolved(const fs::path& path) {
  if (path.is_absolute() && isWithoutLinks(path)) {
    const fs::path plain = path.lexically_normal();
    return plain.has_filename() ? plain : plain.parent_path();
  }
  std::array<char, PATH_MAX> name{};
  const int descriptor = ::open(path.c_str(), O_PATH | O_CLOEXEC);
  if (descriptor >= 0) {
    const std::string link = "/proc/self/fd/" + std::to_string(descriptor);
    const ssize_t length = ::readlink(link.c_str(), name.data(), name.size());
    ::close(descriptor);
    const std::string_view real(name.data(), static_cast<size_t>(std::max<ssize_t>(length, 0)));
    const bool isWhole = real.starts_with('/') && real.size() < name.size();
    // Marks what has been removed since it was opened.
    if (isWhole && !real.ends_with(" (deleted)")) return real;
  }
  std::error_code ignored;
  return fs::weakly_canonical(path, ignored);
}

/// Where the path really leads. A link at its end counts as itself, unless told to follow it.
fs::path realPath(const QString& path, Links links) {
  const fs::path given = toPath(path);
  const fs::path last = given.filename();
  const bool namesItself = !last.empty() && last != "." && last != "..";
  const auto status = links == Links::followed ? statusOf(path, false) : std::nullopt;
  if (namesItself && !(status && S_ISLNK(status->st_mode))) {
    return resolved(given.parent_path()) / last;
  }
  const fs::path real = resolved(given);
  return real.has_filename() ? real : real.parent_path();
}

bool isPhotoOriginal(std::initializer_list<QString> paths, Links links = Links::asThemselves) {
  const fs::path photos = resolved(toPath(photosFolder()));
  return std::ranges::any_of(paths, [&](const QString& path) {
    const fs::path real = realPath(path, links);
    return isBelow(real, photos) || isBelow(photos, real);
  });
}

/// True, and logged, when a change of one of the paths would touch the photo originals.
bool isProtected(std::initializer_list<QString> paths, Links links = Links::asThemselves) {
  if (!isPhotoOriginal(paths, links)) return false;
  base::logError("Files", "refused to change a photo original");
  return true;
}

/// Files of several names that have been counted.
using Inodes = std::set<std::pair<dev_t, ino_t>>;

/// Adds up what lies in the open folder, by name and descriptor, without an object per entry.
int64_t sizeBelow(int folder, Inodes& counted) {
  DIR* const listing = ::fdopendir(folder);
  if (!listing) {
    ::close(folder);
    return 0;
  }
  int64_t total = 0;
  while (const dirent* entry = ::readdir(listing)) {
    const std::string_view name = entry->d_name;
    struct stat status {};
    if (name == "." || name == ".." ||
        ::fstatat(::dirfd(listing), entry->d_name, &status, AT_SYMLINK_NOFOLLOW) != 0) {
      continue;
    }
    const bool isRepeated = S_ISREG(status.st_mode) && status.st_nlink > 1 &&
                            !counted.emplace(status.st_dev, status.st_ino).second;
    if (!isRepeated &&
        (S_ISREG(status.st_mode) || S_ISLNK(status.st_mode) || S_ISDIR(status.st_mode))) {
      total += status.st_size;
    }
    if (S_ISDIR(status.st_mode)) {
      const int below = ::openat(::dirfd(listing), entry->d_name,
                                 O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
      if (below >= 0) total += sizeBelow(below, counted);
    }
  }
  ::closedir(listing);
  return total;
}

/// At most so many bytes of UTF-8, cut between characters.
QString cutBytes(const QString& text, qsizetype bytes) {
  QString result = cut(text, bytes);  // no unit takes less than a byte
  while (result.toUtf8().size() > bytes) result = cut(result, result.size() - 1);
  return result;
}

/// Flushes everything written to the disk that holds the path.
bool syncDiskOf(const fs::path& path) {
  const auto folder = base::File::open(fs::absolute(path).parent_path(), base::FileMode::read);
  return folder && ::syncfs(folder->descriptor()) == 0;
}

/// Flushes one file and its entry in the folder.
bool syncFile(const fs::path& path) {
  return base::syncPath(path) && base::syncPath(fs::absolute(path).parent_path());
}

/// Whether each file of the folder has arrived in full length: the library's own copy may take one
/// for whole that a full disk has cut off.
bool isWhole(const fs::path& copy, const fs::path& folder) {
  std::error_code failed;
  fs::recursive_directory_iterator entry(folder, failed);
  while (!failed && entry != fs::recursive_directory_iterator()) {
    const fs::path twin = copy / entry->path().lexically_relative(folder);
    const bool isFile = fs::is_regular_file(entry->symlink_status(failed));
    if (failed || (isFile && fs::file_size(twin, failed) != fs::file_size(entry->path(), failed))) {
      return false;
    }
    entry.increment(failed);
  }
  return !failed;
}

/// To where nothing lies, or a file that another file replaces.
bool moveInto(const QString& from, const QString& to, const struct stat& source) {
  std::error_code failed;
  fs::rename(toPath(from), toPath(to), failed);
  if (failed != std::errc::cross_device_link) return !failed;
  // The source goes only when its copy would survive a power cut.
  if (S_ISREG(source.st_mode)) return copy(from, to) && syncFile(toPath(to)) && remove(from);
  fs::copy(toPath(from), toPath(to), fs::copy_options::recursive | fs::copy_options::copy_symlinks,
           failed);
  const bool isCopied = !failed && (!S_ISDIR(source.st_mode) || isWhole(toPath(to), toPath(from)));
  if (!isCopied || !syncDiskOf(toPath(to))) {
    remove(to);
    return false;
  }
  return remove(from);
}

}  // namespace

bool exists(const QString& path) {
  return statusOf(path, true).has_value();
}

bool isFile(const QString& path) {
  const auto status = statusOf(path, true);
  return status && S_ISREG(status->st_mode);
}

bool isFolder(const QString& path) {
  const auto status = statusOf(path, true);
  return status && S_ISDIR(status->st_mode);
}

int64_t size(const QString& path) {
  const auto status = statusOf(path, true);
  return status ? status->st_size : 0;
}

int64_t folderSize(const QString& folder) {
  const int descriptor =
      ::open(QFile::encodeName(folder).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  Inodes counted;
  return descriptor < 0 ? 0 : sizeBelow(descriptor, counted);
}

std::optional<uint64_t> freeBytes(const QString& path) {
  struct statvfs disk {};
  if (::statvfs(QFile::encodeName(path).constData(), &disk) != 0) return std::nullopt;
  return uint64_t{disk.f_bavail} * disk.f_frsize;
}

QDateTime created(const QString& path) {
  struct statx status {};
  const bool known =
      ::statx(AT_FDCWD, QFile::encodeName(path).constData(), 0, STATX_BTIME, &status) == 0 &&
      (status.stx_mask & STATX_BTIME) && status.stx_btime.tv_sec > 0;
  if (!known) return {};
  return QDateTime::fromMSecsSinceEpoch(
      status.stx_btime.tv_sec * 1000 + status.stx_btime.tv_nsec / 1'000'000, Qt::UTC);
}

QStringList list(const QString& folder) {
  QStringList names;
  std::error_code failed;
  for (fs::directory_iterator entry(toPath(folder), failed), end; !failed && entry != end;
       entry.increment(failed)) {
    names << QFile::decodeName(entry->path().filename().c_str());
  }
  names.sort();
  return names;
}

bool createFolder(const QString& path) {
  if (isFolder(path)) return true;
  std::error_code ignored;
  fs::create_directories(toPath(path), ignored);
  return isFolder(path);
}

bool remove(const QString& path) {
  if (path.isEmpty() || isProtected({path})) return false;
  std::error_code failed;
  return fs::remove_all(toPath(path), failed) > 0 && !failed;
}

bool move(const QString& from, const QString& to) {
  if (from.isEmpty() || to.isEmpty() || isProtected({from, to})) return false;
  const auto source = statusOf(from, false);
  if (!source) return false;
  const auto target = statusOf(to, false);
  if (target && target->st_ino == source->st_ino && target->st_dev == source->st_dev) {
    // Two names of one file, which the system would both keep; or the same name.
    return realPath(from, Links::asThemselves) == realPath(to, Links::asThemselves) || remove(from);
  }
  // A file takes the place of a file in one step.
  if (!target || (!S_ISDIR(target->st_mode) && !S_ISDIR(source->st_mode))) {
    return moveInto(from, to, *source);
  }
  // Anything else changes places with the source, so that a kill leaves the old or the new.
  const fs::path place = realPath(to, Links::asThemselves);
  const fs::path old = realPath(from, Links::asThemselves);
  std::error_code ignored;
  if (::renameat2(AT_FDCWD, old.c_str(), AT_FDCWD, place.c_str(), RENAME_EXCHANGE) == 0) {
    fs::remove_all(old, ignored);
    return true;
  }
  // Where the disk can't do that it steps aside, and comes back when the move fails: the source may
  // lie in it.
  const fs::path aside = base::unusedNameBeside(place);
  std::error_code failed;
  fs::rename(place, aside, failed);
  if (failed) return false;
  const bool moved = moveInto(from, to, *source);
  moved ? void(fs::remove_all(aside, failed)) : fs::rename(aside, place, failed);
  return moved;
}

bool copy(const QString& from, const QString& to) {
  if (!isFile(from) || to.isEmpty() || isProtected({to})) return false;
  const fs::path fresh = base::unusedNameBeside(toPath(to));
  std::error_code failed;
  if (base::copyFile(toPath(from), fresh)) {
    fs::rename(fresh, toPath(to), failed);
    if (!failed) return true;
  }
  fs::remove(fresh, failed);
  return false;
}

bool link(const QString& from, const QString& to) {
  if (!isFile(from) || to.isEmpty() || isProtected({to})) return false;
  // Whoever writes into a link writes into the original.
  if (isPhotoOriginal({from}, Links::followed)) return copy(from, to);
  std::error_code failed;
  fs::create_hard_link(toPath(from), toPath(to), failed);
  return !failed || copy(from, to);
}

std::optional<QByteArray> read(const QString& path, size_t cap) {
  const auto bytes = base::readFile(toPath(path), cap);
  return bytes ? std::optional(QByteArray::fromStdString(*bytes)) : std::nullopt;
}

bool replace(const QString& path, const QByteArray& bytes, base::Durable durable) {
  if (path.isEmpty() || isProtected({path})) return false;
  return base::replaceFile(toPath(path), viewOf(bytes), durable);
}

std::optional<base::File> open(const QString& path, base::FileMode mode) {
  if (mode != base::FileMode::read && isProtected({path}, Links::followed)) return std::nullopt;
  return base::File::open(toPath(path), mode);
}

QString safeName(const QString& name) {
  QString safe = name;
  safe.replace('/', '_').remove(QChar(0));
  if (safe.isEmpty() || safe == QLatin1String(".") || safe == QLatin1String("..")) {
    return safe.replace('.', '_') + '_';
  }
  if (safe.toUtf8().size() <= kMostNameBytes) return safe;
  const QString mark =
      '~' + QString::fromStdString(base::toHex(base::md5(safe.toStdString())).substr(0, 8));
  const QString extension = pathExtension(safe);
  const QString end =
      extension.isEmpty() || extension.toUtf8().size() > 32 ? mark : mark + '.' + extension;
  return cutBytes(safe, kMostNameBytes - end.toUtf8().size()) + end;
}

QString mediaType(const QString& name) {
  const QMimeType type = QMimeDatabase().mimeTypeForFile(name, QMimeDatabase::MatchExtension);
  return type.isDefault() ? QString() : type.name();
}

}  // namespace platform::files
