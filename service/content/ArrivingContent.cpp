#include "service/content/ArrivingContent.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>

#include "base/Format.h"

namespace service {
namespace {

/// Clients write the words of a state with the least significant byte first.
std::string swapWords(std::string state) {
  for (size_t word = 0; word + 4 <= state.size(); word += 4) {
    std::reverse(state.begin() + static_cast<ptrdiff_t>(word),
                 state.begin() + static_cast<ptrdiff_t>(word) + 4);
  }
  return state;
}

}  // namespace

ArrivingContent::ArrivingContent(ContentStore& store, uint64_t user,
                                 std::vector<std::string> digests, int64_t size)
    : store_(store),
      digests_(std::move(digests)),
      size_(size),
      name_(base::sha1(base::format("%llu %lld ", static_cast<unsigned long long>(user),
                                    static_cast<long long>(size)) +
                       join(digests_))),
      data_(base::File::open(store_.arrivingPath(name_), base::FileMode::readWrite)),
      journal_(base::File::open(journalPath(), base::FileMode::readWrite)) {
  takeOverBlocks();
}

/// The journal is only a hint: after a power cut, or beside another upload of the same content, it
/// can name blocks that the file does not hold.
void ArrivingContent::takeOverBlocks() {
  accepted_ = base::readFile(journalPath(), blockCount()).value_or("");
  accepted_.resize(blockCount(), '\0');
  std::string bytes;
  for (size_t block = 0; block < blockCount(); ++block) {
    if (!has(block)) continue;
    bytes.resize(static_cast<size_t>(length(block)));
    const bool isRead =
        data_ && data_->readAt(offset(block), bytes.data(), bytes.size()) == bytes.size();
    if (!isRead || !matches(block, bytes)) accepted_[block] = 0;
  }
}

size_t ArrivingContent::blockCount(int64_t size) {
  return static_cast<size_t>((size + kBlockSize - 1) / kBlockSize);
}

std::string ArrivingContent::join(const std::vector<std::string>& digests) {
  std::string all;
  for (const std::string& digest : digests) all += digest;
  return all;
}

std::filesystem::path ArrivingContent::journalPath() const {
  return store_.arrivingPath(name_).string() + ".blocks";
}

int64_t ArrivingContent::length(size_t block) const {
  return std::min(kBlockSize, size_ - offset(block));
}

int64_t ArrivingContent::acceptedBytes() const {
  int64_t bytes = 0;
  for (size_t block = 0; block < blockCount(); ++block) {
    if (has(block)) bytes += length(block);
  }
  return bytes;
}

bool ArrivingContent::isWhole() const {
  return std::find(accepted_.begin(), accepted_.end(), '\0') == accepted_.end();
}

bool ArrivingContent::isDropped() const {
  struct stat facts {};
  const bool isGone = data_ && ::fstat(data_->descriptor(), &facts) == 0 && facts.st_nlink == 0;
  return isGone && !store_.hasFile(sha1(), size_);  // another upload may have brought it
}

bool ArrivingContent::matches(size_t block, std::string_view bytes) const {
  if (static_cast<int64_t>(bytes.size()) != length(block)) return false;
  base::Sha1 sha1 =
      block == 0 ? base::Sha1()
                 : base::Sha1(swapWords(digests_[block - 1]), static_cast<uint64_t>(offset(block)));
  sha1.add(bytes);
  const bool last = block + 1 == blockCount();
  return digests_[block] == (last ? sha1.finish() : swapWords(sha1.chainingValue()));
}

ArrivingContent::Outcome ArrivingContent::accept(size_t block, std::string_view bytes) {
  if (!matches(block, bytes)) return Outcome::damaged;
  if (std::ssize(bytes) > store_.room()) return Outcome::diskFailed;
  if (!data_ || !journal_ || !data_->writeAt(offset(block), bytes)) return Outcome::diskFailed;
  // finish() has less to wait for when the disk begins now.
  ::sync_file_range(data_->descriptor(), offset(block), std::ssize(bytes), SYNC_FILE_RANGE_WRITE);
  // Only now: a kill in between must not leave a block that is said to be there and is not.
  if (!journal_->writeAt(static_cast<int64_t>(block), "\1")) return Outcome::diskFailed;
  accepted_[block] = 1;
  return Outcome::accepted;
}

/// The system takes what a failed sync has lost for written, and the next sync would succeed.
void ArrivingContent::writeAgain() {
  if (!data_ || !journal_ || !journal_->truncate(0)) return;
  std::string bytes;
  for (size_t block = 0; block < blockCount(); ++block) {
    if (!std::exchange(accepted_[block], '\0')) continue;
    bytes.resize(static_cast<size_t>(length(block)));
    if (data_->readAt(offset(block), bytes.data(), bytes.size()) == bytes.size())
      accept(block, bytes);
  }
}

bool ArrivingContent::finish() {
  if (finished_) return true;
  if (!data_ || !store_.acceptArrived(name_, *data_, sha1())) {
    writeAgain();
    return false;
  }
  finished_ = true;
  std::error_code ignored;
  std::filesystem::remove(journalPath(), ignored);
  data_.reset();
  journal_.reset();
  return true;
}

}  // namespace service
