#pragma once

#include <sys/mman.h>
#include <unistd.h>

#include <optional>
#include <string>

#include "base/Files.h"
#include "base/net/HttpServer.h"

namespace service {

/// A content to read from: a file, or the bytes of a small one.
class OpenContent {
 public:
  explicit OpenContent(base::File file) : file_(std::move(file)) {}
  explicit OpenContent(std::string bytes) : bytes_(std::move(bytes)) {}

  int64_t size() const { return file_ ? file_->size() : std::ssize(bytes_); }
  /// As base::File does.
  std::optional<size_t> readAt(int64_t offset, char* to, size_t size) const {
    if (file_) return file_->readAt(offset, to, size);
    const auto from = static_cast<size_t>(offset);
    return from < bytes_.size() ? bytes_.copy(to, size, from) : 0;
  }

  /// For whoever needs a descriptor. Bytes get one that lies on no disk.
  std::optional<base::File> toFile() && {
    if (file_) return std::move(file_);
    const int memory = ::memfd_create("content", MFD_CLOEXEC);
    auto file = base::File::open("/proc/self/fd/" + std::to_string(memory), base::FileMode::write);
    ::close(memory);
    if (file && !file->write(bytes_)) file.reset();
    return file;
  }

  /// Makes a part of it the end of the response; that of a file is sent from the disk.
  void appendTo(base::HttpResponse& response, int64_t from, int64_t size) && {
    if (file_) {
      response.part = {std::make_shared<base::File>(std::move(*file_)), from, size};
    } else {
      response.body.append(bytes_, static_cast<size_t>(from), static_cast<size_t>(size));
    }
  }

 private:
  std::optional<base::File> file_;
  std::string bytes_;
};

}  // namespace service
