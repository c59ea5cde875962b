#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/Digest.h"
#include "service/content/ContentStore.h"

namespace service {

constexpr int64_t kBlockSize = base::kDigestPiece;

/// A content that comes block by block, in any order. The sender names the SHA-1 state at the end
/// of each block, so that every block is checked by itself and the last one proves the whole.
/// Accepted blocks survive a kill. Belongs to one thread at a time.
class ArrivingContent {
 public:
  /// One digest for each block, as the client sends them; the last is the SHA-1 of the whole.
  /// Takes over the blocks that an earlier attempt of this user left, as far as they are sound.
  ArrivingContent(ContentStore& store, uint64_t user, std::vector<std::string> digests,
                  int64_t size);

  static size_t blockCount(int64_t size);

  const std::string& sha1() const { return digests_.back(); }
  int64_t size() const { return size_; }
  size_t blockCount() const { return digests_.size(); }
  int64_t offset(size_t block) const { return static_cast<int64_t>(block) * kBlockSize; }
  int64_t length(size_t block) const;
  bool has(size_t block) const { return accepted_[block] != 0; }
  int64_t acceptedBytes() const;
  bool isWhole() const;
  /// Its blocks have given way to others on a full disk, and no more would last.
  bool isDropped() const;

  enum class Outcome { accepted, damaged, diskFailed };
  Outcome accept(size_t block, std::string_view bytes);
  /// Moves the whole content into the store. May be repeated; after a failure blocks may be
  /// missing.
  bool finish();

 private:
  void takeOverBlocks();
  void writeAgain();
  bool matches(size_t block, std::string_view bytes) const;
  std::filesystem::path journalPath() const;
  static std::string join(const std::vector<std::string>& digests);

  ContentStore& store_;
  const std::vector<std::string> digests_;
  const int64_t size_;
  const std::string name_;  // of user and list: nobody spoils or borrows another's blocks
  std::string accepted_;    // a byte for each block, not 0 when it lies in the file
  bool finished_ = false;
  std::optional<base::File> data_;
  std::optional<base::File> journal_;
};

}  // namespace service
