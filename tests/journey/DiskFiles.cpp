#include "tests/journey/DiskFiles.h"

#include "base/Files.h"
#include "base/Wait.h"

namespace journey {
namespace {

constexpr int32_t kCancelled = -1;

class DiskFile final : public xpRESTfulFile {
 public:
  explicit DiskFile(std::string path) : path_(std::move(path)) {}

  bool openFile() override {
    file_ = base::File::open(path_, base::FileMode::read);
    return file_.has_value();
  }
  bool closeFile() override {
    file_.reset();
    return true;
  }
  bool readFile(char* buffer, uint64_t& length, int64_t offset) override {
    const auto count = file_ ? file_->readAt(offset, buffer, length) : std::nullopt;
    length = count.value_or(0);
    return count.has_value();
  }
  int64_t getFileLength() override { return file_ ? file_->size() : -1; }

 private:
  const std::string path_;
  std::optional<base::File> file_;
};

}  // namespace

std::unique_ptr<xpRESTfulFile> DiskFiles::createFile(const std::string& path) {
  return std::make_unique<DiskFile>(path);
}

void DiskFiles::uploadFinish(const std::string& taskID, int32_t code, const std::string&) {
  {
    std::lock_guard lock(mutex_);
    ended_[taskID] = code;
  }
  base::wakeWaiters();
}

void DiskFiles::uploadCancelled(const std::string& taskID) {
  uploadFinish(taskID, kCancelled, "");
}

int32_t DiskFiles::waitFor(const std::string& taskID) {
  base::wait([&] {
    std::lock_guard lock(mutex_);
    return ended_.contains(taskID);
  });
  std::lock_guard lock(mutex_);
  return ended_.extract(taskID).mapped();
}

}  // namespace journey
