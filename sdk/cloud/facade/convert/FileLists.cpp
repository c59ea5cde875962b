// Most of the time that a long list of models takes goes into touching new memory, which several
// threads do side by side.

#include <atomic>

#include "base/Executor.h"
#include "base/Wait.h"
#include "sdk/cloud/facade/convert/ToModels.h"
#include "sdk/cloud/net/Items.h"

namespace facade {
namespace {

constexpr size_t chunkSize = 1024;
constexpr size_t mostHelpers = 3;

/// Whoever has time takes the next chunk, so nobody waits for a helper that has not started.
class Conversion {
 public:
  explicit Conversion(cloud::FileList items) : items_(std::move(items)) {}

  void work() {
    for (size_t begin; (begin = taken_.fetch_add(chunkSize)) < size_;) {
      const size_t end = std::min(begin + chunkSize, size_);
      for (size_t i = begin; i < end; ++i) places_[i] = fileWithFileItem(*(*items_)[i]);
      if ((done_ += end - begin) == size_) finished_.raise();
    }
  }

  ZelvarFileList takeResult() {
    finished_.wait();
    return std::move(files_);
  }

 private:
  const cloud::FileList items_;
  const size_t size_ = items_->size();
  ZelvarFileList files_ = ZelvarFileList(static_cast<qsizetype>(size_));
  ZelvarFilePtr* const places_ = files_.data();
  std::atomic<size_t> taken_ = 0;
  std::atomic<size_t> done_ = 0;
  const base::Signal finished_;
};

}  // namespace

ZelvarFileList filesOf(const cloud::FileList& items) {
  const size_t helpers = items ? std::min(items->size() / (2 * chunkSize), mostHelpers) : 0;
  if (helpers == 0) return modelsOf(items, fileWithFileItem);
  const auto conversion = std::make_shared<Conversion>(items);
  for (size_t i = 0; i < helpers; ++i) base::globalExecutor()->post([=] { conversion->work(); });
  conversion->work();
  return conversion->takeResult();
}

}  // namespace facade
