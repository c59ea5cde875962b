#include "sdk/link/log/QelZip.h"

#include <minizip/zip.h>
#include <sys/stat.h>
#include <zlib.h>

#include <ctime>
#include <utility>

#include "base/Clock.h"
#include "base/Files.h"
#include "sdk/link/wire/QelLog.h"
#include "sdk/runtime/XpSystem.h"

namespace {

zip_fileinfo facts(const std::filesystem::path& source) {
  struct stat file {};
  std::time_t time = base::clock().wallSeconds();
  if (::stat(source.c_str(), &file) == 0) time = file.st_mtime;
  const std::tm local = xp_localtime(time);
  zip_fileinfo info{};
  const auto unsignedOf = [](int value) { return static_cast<uInt>(value); };
  info.tmz_date = {unsignedOf(local.tm_sec),  unsignedOf(local.tm_min),
                   unsignedOf(local.tm_hour), unsignedOf(local.tm_mday),
                   unsignedOf(local.tm_mon),  unsignedOf(local.tm_year + 1900)};
  return info;
}

}  // namespace

QelZip::~QelZip() {
  close();
}

bool QelZip::open(const std::filesystem::path& path) {
  if (!close()) return false;
  archive_ = zipOpen64(path.c_str(), APPEND_STATUS_CREATE);
  return archive_ != nullptr;
}

bool QelZip::close() {
  void* const archive = std::exchange(archive_, nullptr);
  return !archive || zipClose(archive, nullptr) == ZIP_OK;
}

bool QelZip::add(const std::filesystem::path& source, const std::string& entryName) {
  const auto file = base::File::open(source, base::FileMode::read);
  if (!archive_ || !file) return false;
  const zip_fileinfo info = facts(source);
  constexpr int zip64 = 1;
  int error = zipOpenNewFileInZip64(archive_, entryName.c_str(), &info, nullptr, 0, nullptr, 0,
                                    nullptr, Z_DEFLATED, Z_DEFAULT_COMPRESSION, zip64);
  if (error != ZIP_OK) {
    qelError()("zipOpenNewFileInZip(%s) error. error:%d", source.c_str(), error);
    return false;
  }
  const int64_t size = file->size();
  int64_t done = 0;
  std::string piece(1 << 18, '\0');
  while (error == ZIP_OK) {
    const auto count = file->read(piece.data(), piece.size());
    if (!count) error = ZIP_ERRNO;
    if (!count || *count == 0) break;
    error = zipWriteInFileInZip(archive_, piece.data(), static_cast<unsigned>(*count));
    done += static_cast<int64_t>(*count);
  }
  const bool closed = zipCloseFileInZip(archive_) == ZIP_OK;
  if (error == ZIP_OK && closed && done >= size) return true;
  qelError()("zip.add(%s) error. error:%d", source.c_str(), error);
  return false;
}
