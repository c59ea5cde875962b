#include "sdk/transfer/upload/BlockDigests.h"

#include <algorithm>
#include <optional>

#include "base/Executor.h"
#include "base/Wait.h"
#include "sdk/transfer/upload/UploadLog.h"

namespace {

std::string stateAtBlockEnd(const base::Sha1& sha1) {
  std::string state = sha1.chainingValue();
  for (auto word = state.begin(); word != state.end(); word += 4) std::reverse(word, word + 4);
  return state;
}

/// Gives the blocks of a file in their order and reads some ahead meanwhile, one at a time.
class BlockReader {
 public:
  BlockReader(xpRESTfulFile& file, int64_t size) : file_(file), size_(size) {
    // A single block is not worth another thread.
    if (size_ > kUploadBlockSize) reader_ = base::makeExecutor("block reader");
    for (size_t i = 0; i < std::size(slots_); ++i) readAhead();
  }
  ~BlockReader() {
    if (reader_) reader_->stop();
  }

  /// None when the file gives less than it promised. Holds until the next call.
  std::optional<std::string_view> next() {
    // Several at once: waking the reader costs as much as a good part of a block.
    if (taken_ > 0 && taken_ % kBatch == 0) {
      for (size_t i = 0; i < kBatch; ++i) readAhead();
    }
    Slot& slot = slots_[taken_++ % std::size(slots_)];
    slot.read.wait();
    if (slot.delivered != slot.bytes.size()) return std::nullopt;
    return slot.bytes;
  }

 private:
  struct Slot {
    std::string bytes;
    uint64_t delivered = 0;
    base::Signal read;
  };

  void readAhead() {
    if (offset_ >= size_) return;
    Slot& slot = slots_[asked_++ % std::size(slots_)];
    slot.read = base::Signal();
    const auto read = [this, &slot, offset = offset_] {
      slot.bytes.resize(static_cast<size_t>(std::min(size_ - offset, kUploadBlockSize)));
      slot.delivered = slot.bytes.size();
      if (!file_.readFile(slot.bytes.data(), slot.delivered, offset)) slot.delivered = 0;
      slot.read.raise();
    };
    offset_ += kUploadBlockSize;
    reader_ ? reader_->post(read) : read();
  }

  static constexpr size_t kBatch = 4;

  xpRESTfulFile& file_;
  const int64_t size_;
  int64_t offset_ = 0;  // of the block to be asked for next
  Slot slots_[2 * kBatch];
  size_t asked_ = 0;
  size_t taken_ = 0;
  base::ExecutorPtr reader_;
};

std::vector<std::string> digestsOf(xpRESTfulFile& file) {
  const int64_t size = file.getFileLength();
  std::vector<std::string> digests;
  if (size <= 0) return digests;
  BlockReader reader(file, size);
  base::Sha1 sha1;
  for (int64_t offset = 0; offset < size; offset += kUploadBlockSize) {
    const auto block = reader.next();
    if (!block) {
      // The file has changed; digests over shifted blocks would be taken for the content's.
      uploadInfo("readFile sliceSize == 0!");
      return {};
    }
    sha1.add(*block);
    const bool last = offset + kUploadBlockSize >= size;
    digests.push_back(last ? sha1.finish() : stateAtBlockEnd(sha1));
  }
  return digests;
}

}  // namespace

std::vector<std::string> blockDigests(xpRESTfulDelegate& delegate, const std::string& descriptor) {
  const auto file = delegate.createFile(descriptor);
  if (!file || !file->openFile()) {
    uploadError("call openFile failed!! fileID=" + descriptor);
    return {};
  }
  std::vector<std::string> digests = digestsOf(*file);
  file->closeFile();
  return digests;
}
