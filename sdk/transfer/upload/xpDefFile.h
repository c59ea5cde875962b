#pragma once

#include <memory>
#include <mutex>

#include "sdk/transfer/upload/xpRESTfulDelegate.h"

/// The open file of one task. Any thread; one call at a time reaches the application.
class xpDefFile {
 public:
  /// A file that the application does not know reads as empty.
  explicit xpDefFile(std::unique_ptr<xpRESTfulFile> file) : pFile_(std::move(file)) {
    if (pFile_) pFile_->openFile();
  }
  ~xpDefFile() {
    if (pFile_) pFile_->closeFile();
  }
  xpDefFile(const xpDefFile&) = delete;
  xpDefFile& operator=(const xpDefFile&) = delete;

  int64_t getFileLength() {
    std::lock_guard lock(mutex_);
    return pFile_ ? pFile_->getFileLength() : 0;
  }
  bool readFile(char* buffer, uint64_t& length, int64_t offset) {
    std::lock_guard lock(mutex_);
    return pFile_ && pFile_->readFile(buffer, length, offset);
  }

 private:
  std::mutex mutex_;
  const std::unique_ptr<xpRESTfulFile> pFile_;
};
