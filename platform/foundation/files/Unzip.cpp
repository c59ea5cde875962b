#include "platform/foundation/files/Unzip.h"

#include <sys/stat.h>
#include <unzip.h>

#include <QFile>
#include <QHash>
#include <QTemporaryDir>
#include <algorithm>
#include <functional>
#include <memory>

#include "base/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/text/Text.h"

namespace platform {
namespace {

constexpr qsizetype kMostItems = 50'000;

struct Closer {
  void operator()(unzFile archive) const { unzClose(archive); }
};
using ZipFile = std::unique_ptr<std::remove_pointer_t<unzFile>, Closer>;

/// Such an archive is an end record alone, which minizip takes for a damaged one.
bool isWithoutEntries(const QString& archive) {
  constexpr qsizetype kEndSize = 22;
  QFile file(archive);
  if (!file.open(QIODevice::ReadOnly)) return false;
  const QByteArray end = file.read(kEndSize);
  const QByteArray nothing = "PK\x05\x06" + QByteArray(16, '\0');
  if (end.size() < kEndSize || !end.startsWith(nothing)) return false;
  const int commentSize = static_cast<uint8_t>(end[20]) | static_cast<uint8_t>(end[21]) << 8;
  return file.size() == kEndSize + commentSize;
}

bool staysInside(const QString& name) {
  if (name.isEmpty() || name.startsWith('/')) return false;
  const QStringList parts = name.split('/');
  return !parts.contains("..") && !parts.contains(".");
}

/// Names are UTF-8, or GB 18030 from older programs. Null when they are neither.
QString decodeName(const QByteArray& raw) {
  const QString utf8 = QString::fromUtf8(raw);
  if (utf8.toUtf8() == raw) return utf8;
  return textFromGb18030(raw);
}

/// Some programs write "./" in front, or separate folders as Windows does.
QString plainPath(QString name) {
  name.replace('\\', '/');
  while (name.startsWith("./")) name.remove(0, 2);
  return name;
}

/// The high half holds the mode that Unix programs give a file.
bool isLink(const unz_file_info64& entry) {
  return S_ISLNK(entry.external_fa >> 16);
}

/// "a/b.txt", then "a/b(1).txt" and so on. A folder may be named as often as an archive likes.
QString unusedPath(const QString& path, QHash<QString, int>& timesUsed) {
  if (path.endsWith('/')) return path;
  const qsizetype dot = path.lastIndexOf('.');
  const qsizetype end = dot > path.lastIndexOf('/') + 1 ? dot : path.size();
  QString unused = path;
  while (timesUsed.contains(unused)) {
    unused = path.left(end) + QString("(%1)").arg(++timesUsed[path]) + path.mid(end);
  }
  timesUsed.insert(unused, 0);
  return unused;
}

/// Reads the current entry; false when it is damaged or larger than `left`, which it lowers.
bool unpackEntry(unzFile archive, int64_t& left,
                 const std::function<bool(std::string_view)>& write) {
  if (unzOpenCurrentFile(archive) != UNZ_OK) return false;
  char piece[65'536];
  int count = 0;
  while ((count = unzReadCurrentFile(archive, piece, sizeof(piece))) > 0) {
    left -= count;
    if (left < 0 || !write({piece, static_cast<size_t>(count)})) count = -1;
    if (count < 0) break;
  }
  // Closing compares the checksum.
  return unzCloseCurrentFile(archive) == UNZ_OK && count == 0;
}

bool unpackFile(unzFile archive, const QString& path, int64_t& left) {
  if (files::exists(path)) return false;  // a folder
  files::createFolder(path.left(path.lastIndexOf('/')));
  const auto file = files::open(path, base::FileMode::write);
  return file &&
         unpackEntry(archive, left, [&](std::string_view piece) { return file->write(piece); });
}

/// False when the archive is refused, or `visit` returns false.
bool forEachEntry(unzFile archive, const std::function<bool(const ZipEntry&)>& visit) {
  QHash<QString, int> timesUsed;
  int state = unzGoToFirstFile(archive);
  for (; state == UNZ_OK; state = unzGoToNextFile(archive)) {
    unz_file_info64 entry{};
    char rawName[4096];
    if (unzGetCurrentFileInfo64(archive, &entry, rawName, sizeof(rawName), nullptr, 0, nullptr,
                                0) != UNZ_OK ||
        entry.size_filename >= sizeof(rawName)) {
      return false;
    }
    const QString name = plainPath(decodeName(rawName));
    if (name.isEmpty() && *rawName == '.') continue;  // the folder that was packed
    if (isLink(entry)) continue;
    if (!staysInside(name)) return false;
    const QString path = unusedPath(name, timesUsed);
    if (!visit({path, static_cast<int64_t>(entry.uncompressed_size)})) return false;
  }
  return state == UNZ_END_OF_LIST_OF_FILE;
}

/// Empty files and folders cost disk space too, and one name can hold two thousand folders. Those
/// that an entry shares with the one before it count once.
bool hasFewEnoughItems(unzFile archive) {
  qsizetype count = 0;
  QStringList before;
  return forEachEntry(archive, [&](const ZipEntry& entry) {
    const QStringList parts = entry.path.split('/', Qt::SkipEmptyParts);
    count += std::max<qsizetype>(parts.end() - std::ranges::mismatch(parts, before).in1, 1);
    before = parts;
    return count <= kMostItems;
  });
}

bool unpackAll(unzFile archive, const QString& folder, int64_t left) {
  return forEachEntry(archive, [&](const ZipEntry& entry) {
    const QString path = folder + '/' + entry.path;
    return path.endsWith('/') ? files::createFolder(path) : unpackFile(archive, path, left);
  });
}

/// Moves what lies in `from` over what lies in `to`, file by file.
bool moveOver(const QString& from, const QString& to) {
  if (!files::isFolder(from)) return files::move(from, to);
  if (!files::createFolder(to)) return false;
  for (const QString& name : files::list(from)) {
    if (!moveOver(from + '/' + name, to + '/' + name)) return false;
  }
  return true;
}

}  // namespace

bool unzip(const QString& archive, const QString& folder, int64_t cap) {
  if (isWithoutEntries(archive)) return files::createFolder(folder);
  const ZipFile opened(unzOpen64(QFile::encodeName(archive).constData()));
  if (!opened || !files::createFolder(folder)) return false;
  // Beside the target, so that the files only have to be renamed.
  const QTemporaryDir unpacked(folder + ".XXXXXX");
  if (!unpacked.isValid()) return false;
  if (hasFewEnoughItems(opened.get()) && unpackAll(opened.get(), unpacked.path(), cap)) {
    return moveOver(unpacked.path(), folder);
  }
  base::logWarning("Unzip", "refused an archive that is damaged, too large or leads elsewhere");
  return false;
}

std::optional<QByteArray> readFromZip(const QString& archive, const QString& path, int64_t cap) {
  const ZipFile opened(unzOpen64(QFile::encodeName(archive).constData()));
  std::optional<QByteArray> found;
  const auto read = [&](const ZipEntry& entry) {
    if (entry.path != path) return true;
    QByteArray bytes;
    const auto add = [&](std::string_view piece) {
      bytes.append(piece.data(), std::ssize(piece));
      return true;
    };
    if (unpackEntry(opened.get(), cap, add)) found = bytes;
    return false;
  };
  if (opened) forEachEntry(opened.get(), read);
  return found;
}

std::optional<std::vector<ZipEntry>> zipEntries(const QString& archive) {
  if (isWithoutEntries(archive)) return std::vector<ZipEntry>();
  const ZipFile opened(unzOpen64(QFile::encodeName(archive).constData()));
  std::vector<ZipEntry> entries;
  const auto add = [&](const ZipEntry& entry) {
    entries.push_back(entry);
    return true;
  };
  if (!opened || !forEachEntry(opened.get(), add)) return std::nullopt;
  return entries;
}

}  // namespace platform
