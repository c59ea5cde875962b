#include "app/common/files/CloudDiskFileHandle.h"

#include <cerrno>
#include <cstring>

#include "app/common/LogModules.h"
#include "base/Digest.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/text/Convert.h"

namespace files = platform::files;

namespace {

bool isAssetPath(const QString& path) {
  return path.isNull() || path.startsWith("assets-library://");
}

QString pathOf(const platform::Url& url) {
  return url.isFile() ? url.path() : url.text();
}

}  // namespace

std::shared_ptr<CloudDiskFileHandle> CloudDiskFileHandle::fileHandleForReadingAtPath(
    const QString& path) {
  if (isAssetPath(path)) return nullptr;
  return CloudLocalFileHandle::initWithPathForReading(path);
}

std::shared_ptr<CloudDiskFileHandle> CloudDiskFileHandle::fileHandleForWritingAtPath(
    const QString& path) {
  if (isAssetPath(path)) return nullptr;
  return CloudLocalFileHandle::initWithPathForWriting(path);
}

std::shared_ptr<CloudDiskFileHandle> CloudDiskFileHandle::fileHandleForReadingAtURL(
    const platform::Url& url) {
  return fileHandleForReadingAtPath(pathOf(url));
}

std::shared_ptr<CloudDiskFileHandle> CloudDiskFileHandle::fileHandleForWritingAtURL(
    const platform::Url& url) {
  return fileHandleForWritingAtPath(pathOf(url));
}

bool CloudDiskFileHandle::calculateMD5(QByteArray* md5, QByteArray* sha) {
  if (!md5 && !sha) return true;
  const uint64_t before = offset_;
  seekToFileOffset(0);
  base::Md5 md5Sum;
  base::Sha1 shaSum;
  bool failed = false;
  for (bool atEnd = false; !atEnd && !failed;) {
    const QByteArray piece = readDataOfLength(base::kDigestPiece);
    const std::string_view bytes = platform::viewOf(piece);
    if (md5) md5Sum.add(bytes);
    if (sha) shaSum.add(bytes);
    failed = piece.isNull();
    atEnd = piece.isEmpty();  // a short piece may only mean that more is on its way
  }
  seekToFileOffset(before);
  if (failed) return false;
  if (md5) *md5 = QByteArray::fromStdString(md5Sum.finish());
  if (sha) *sha = QByteArray::fromStdString(shaSum.finish());
  return true;
}

std::shared_ptr<CloudLocalFileHandle> CloudLocalFileHandle::initWithPathForReading(
    const QString& path) {
  auto file = files::open(path, base::FileMode::read);
  if (!file || files::isFolder(path)) return nullptr;
  return std::shared_ptr<CloudLocalFileHandle>(new CloudLocalFileHandle(path, std::move(*file)));
}

std::shared_ptr<CloudLocalFileHandle> CloudLocalFileHandle::initWithPathForWriting(
    const QString& path) {
  files::createFolder(path.left(path.lastIndexOf('/')));
  auto file = files::open(path, base::FileMode::readWrite);
  if (!file) {
    platform::logError(kModuleNone, QString("打开文件出错！error:%1").arg(std::strerror(errno)));
    return nullptr;
  }
  return std::shared_ptr<CloudLocalFileHandle>(new CloudLocalFileHandle(path, std::move(*file)));
}

void CloudLocalFileHandle::check(bool succeeded) {
  if (!succeeded) error_ = {"POSIXErrorDomain", errno, std::strerror(errno), {}};
}

uint64_t CloudLocalFileHandle::offsetInFile() {
  return offset_;
}

uint64_t CloudLocalFileHandle::seekToEndOfFile() {
  seekToFileOffset(static_cast<uint64_t>(std::max<int64_t>(fileHandle_.size(), 0)));
  return offset_;
}

void CloudLocalFileHandle::seekToFileOffset(uint64_t offset) {
  offset_ = offset;
}

void CloudLocalFileHandle::synchronizeFile() {
  check(fileHandle_.sync());
}

void CloudLocalFileHandle::writeData(const QByteArray& bytes) {
  const bool ok = fileHandle_.writeAt(static_cast<int64_t>(offset_), platform::viewOf(bytes));
  check(ok);
  if (ok) offset_ += static_cast<uint64_t>(bytes.size());
}

QByteArray CloudLocalFileHandle::readDataOfLength(size_t length) {
  QByteArray bytes(static_cast<qsizetype>(length), Qt::Uninitialized);
  const auto count = fileHandle_.readAt(static_cast<int64_t>(offset_), bytes.data(), length);
  check(count.has_value());
  if (!count) return {};
  offset_ += *count;
  bytes.truncate(static_cast<qsizetype>(*count));
  return bytes;
}

QByteArray CloudLocalFileHandle::readDataToEndOfFile() {
  const int64_t left = fileHandle_.size() - static_cast<int64_t>(offset_);
  return readDataOfLength(static_cast<size_t>(std::max<int64_t>(left, 0)));
}

int64_t CloudLocalFileHandle::fileSize() {
  return files::size(filePath_);
}
