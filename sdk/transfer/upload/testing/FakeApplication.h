#pragma once

#include <map>
#include <mutex>

#include "base/RandomSource.h"
#include "base/Wait.h"
#include "sdk/transfer/upload/xpRESTfulDelegate.h"

/// An application with files in memory, under their descriptors; its disk may be slow. Writes down
/// how each task ended.
class FakeApplication : public xpRESTfulDelegate {
 public:
  struct End {
    int finishes = 0;
    int cancels = 0;
    int32_t code = 0;
  };

  explicit FakeApplication(std::map<std::string, std::string> files,
                           base::Millis slowestRead = base::Millis(0))
      : files_(std::move(files)), slowestRead_(slowestRead) {}

  std::unique_ptr<xpRESTfulFile> createFile(const std::string& descriptor) override {
    const auto found = files_.find(descriptor);
    if (found == files_.end()) return nullptr;
    return std::make_unique<File>(found->second, slowestRead_);
  }
  void uploadFinish(const std::string& taskID, int32_t errCode, const std::string&) override {
    {
      std::lock_guard lock(mutex_);
      ends_[taskID] = {ends_[taskID].finishes + 1, ends_[taskID].cancels, errCode};
    }
    base::wakeWaiters();  // their conditions take the lock
  }
  void uploadCancelled(const std::string& taskID) override {
    {
      std::lock_guard lock(mutex_);
      ++ends_[taskID].cancels;
    }
    base::wakeWaiters();
  }
  void uploadProgress(const std::string&, int64_t size, int64_t uploaded, int64_t,
                      int64_t) override {
    std::lock_guard lock(mutex_);
    lastProgress_ = {size, uploaded};
  }
  void traceLogEx(const LogLine& line) override {
    std::lock_guard lock(mutex_);
    log_ += line.function + ": " + line.text + "\n";
  }
  int getAPN() override { return 1; }

  std::optional<End> end(const std::string& taskID) const {
    std::lock_guard lock(mutex_);
    const auto found = ends_.find(taskID);
    if (found == ends_.end()) return std::nullopt;
    return found->second;
  }
  std::string log() const {
    std::lock_guard lock(mutex_);
    return log_;
  }
  std::pair<int64_t, int64_t> lastProgress() const {
    std::lock_guard lock(mutex_);
    return lastProgress_;
  }

 private:
  class File final : public xpRESTfulFile {
   public:
    File(const std::string& bytes, base::Millis slowest) : bytes_(bytes), slowest_(slowest) {}
    bool openFile() override { return true; }
    bool closeFile() override { return true; }
    bool readFile(char* buffer, uint64_t& length, int64_t offset) override {
      if (slowest_.count() > 0) {
        base::pause(base::Millis(base::random().below(static_cast<uint64_t>(slowest_.count()))));
      }
      length = bytes_.copy(buffer, length, static_cast<size_t>(offset));
      return true;
    }
    int64_t getFileLength() override { return static_cast<int64_t>(bytes_.size()); }

   private:
    const std::string& bytes_;
    const base::Millis slowest_;
  };

  const std::map<std::string, std::string> files_;
  const base::Millis slowestRead_;
  mutable std::mutex mutex_;
  std::map<std::string, End> ends_;
  std::pair<int64_t, int64_t> lastProgress_;
  std::string log_;
};
