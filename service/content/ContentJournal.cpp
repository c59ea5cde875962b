#include "service/content/ContentJournal.h"

#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <map>

#include "base/Digest.h"
#include "base/Log.h"
#include "base/RandomSource.h"

namespace service {
namespace {

constexpr size_t kRoundSize = 8;
constexpr size_t kDigestSize = 20;
constexpr size_t kHeadSize = kRoundSize + kDigestSize + sizeof(int64_t);
/// Of a record that takes a content back.
constexpr int64_t kRemoved = -1;
/// A write inside the file's size is half as dear as one that makes it grow.
constexpr int64_t kGrowth = 256 << 10;

std::string packed(std::string round, std::string_view sha1, int64_t size, std::string_view bytes) {
  std::string record = std::move(round);
  record += sha1;
  record.append(reinterpret_cast<const char*>(&size), sizeof size);
  record += bytes;
  return record;
}

}  // namespace

struct ContentJournal::Record {
  std::string round;
  std::string sha1;
  int64_t size = 0;
  std::string bytes;

  int64_t length() const { return static_cast<int64_t>(kHeadSize + bytes.size()); }
};

ContentJournal::ContentJournal(std::filesystem::path path, Files files)
    : path_(std::move(path)),
      files_(std::move(files)),
      file_(base::File::open(path_, base::FileMode::readWrite)) {
  if (!file_) {
    base::logError("content", "cannot open " + path_.string());
    return;
  }
  room_ = file_->size();
  recover();
}

/// None where no record of any round begins, or one that a power cut has left unfinished.
std::optional<ContentJournal::Record> ContentJournal::read(int64_t offset) const {
  std::string head(kHeadSize, '\0');
  if (file_->readAt(offset, head.data(), head.size()) != head.size()) return std::nullopt;
  Record record{.round = head.substr(0, kRoundSize), .sha1 = head.substr(kRoundSize, kDigestSize)};
  std::memcpy(&record.size, head.data() + kRoundSize + kDigestSize, sizeof record.size);
  if (record.size == kRemoved) return record;
  if (record.size < 0 || record.size > kLargestContent) return std::nullopt;
  record.bytes.resize(static_cast<size_t>(record.size));
  const auto count = file_->readAt(offset + static_cast<int64_t>(kHeadSize), record.bytes.data(),
                                   record.bytes.size());
  if (count != record.bytes.size() || base::sha1(record.bytes) != record.sha1) return std::nullopt;
  return record;
}

/// Syncs nothing, which takes a second for a full journal: this round goes on after its last
/// record.
void ContentJournal::recover() {
  std::map<std::string, int64_t> offsets;
  for (auto record = read(0); record; record = read(end_)) {
    if (round_.empty()) round_ = record->round;
    if (record->round != round_) break;
    if (record->size == kRemoved) {
      offsets.erase(record->sha1);
    } else {
      offsets[record->sha1] = end_;
    }
    // What a failed sync has lost is still read as if it were on the disk, and would be a gap
    // before the records to come.
    const std::string same = packed(record->round, record->sha1, record->size, record->bytes);
    if (!file_->writeAt(end_, same)) isDoubtful_ = true;
    end_ += record->length();
  }
  for (const auto& [sha1, offset] : offsets) contents_.insert(sha1);
  // One that cannot be restored keeps none of the others away.
  for (const auto& [sha1, offset] : offsets) {
    const auto record = read(offset);
    if (!record || !files_.restore(sha1, record->bytes)) mayStartAnew_ = false;
  }
  if (!mayStartAnew_) {
    base::logError("content", "contents cannot be restored; the journal waits for the next start");
  }
  if (round_.empty()) {
    (void)startAnew();
  } else if (file_->truncate(end_)) {  // behind a record that was cut off, others may be whole
    room_ = end_;
  }
}

bool ContentJournal::add(std::string_view sha1, std::string_view bytes) {
  const std::lock_guard lock(mutex_);
  if (!file_ || std::ssize(bytes) > kLargestContent) return false;
  const auto length = static_cast<int64_t>(kHeadSize + bytes.size());
  if ((isDoubtful_ || end_ + length > kCapacity) && !startAnew()) return false;
  const int64_t offset = end_;
  makeRoom(offset + length);
  if (!append(sha1, std::ssize(bytes), bytes) || ::fdatasync(file_->descriptor()) != 0) {
    end_ = offset;
    isDoubtful_ = true;
    return false;
  }
  contents_.emplace(sha1);
  return true;
}

/// A lost record only leaves a content that nobody needs.
void ContentJournal::remove(std::string_view sha1) {
  const std::lock_guard lock(mutex_);
  const auto found = contents_.find(sha1);
  if (found == contents_.end()) return;
  contents_.erase(found);
  (void)append(sha1, kRemoved, {});
}

bool ContentJournal::append(std::string_view sha1, int64_t size, std::string_view bytes) {
  const std::string record = packed(round_, sha1, size, bytes);
  if (!file_->writeAt(end_, record)) return false;
  end_ += std::ssize(record);
  room_ = std::max(room_, end_);  // a removal makes none, and must not be overwritten by the next
  return true;
}

void ContentJournal::makeRoom(int64_t end) {
  if (end <= room_) return;
  const std::string zeros(static_cast<size_t>(end - room_ + kGrowth), '\0');
  if (file_->writeAt(room_, zeros)) room_ += std::ssize(zeros);
}

/// Overwrites the journal from its beginning, once the files of all its contents are on the disk.
bool ContentJournal::startAnew() {
  // Never after a failure: the system reports a lost write once, so a second sync proves nothing.
  mayStartAnew_ = mayStartAnew_ && files_.sync(contents_);
  if (!mayStartAnew_) return false;
  isDoubtful_ = false;
  contents_.clear();
  round_ = base::random().bytes(kRoundSize);
  end_ = 0;
  // Else the next start would bring back what is removed from now on.
  (void)file_->writeAt(0, std::string(kHeadSize, '\0'));
  return true;
}

}  // namespace service
