#include "service/content/ContentStore.h"

#include <sys/stat.h>
#include <unistd.h>

#include <chrono>
#include <cstring>
#include <memory>
#include <stdexcept>

#include "base/Clock.h"
#include "base/Digest.h"
#include "base/Executor.h"
#include "base/FileState.h"
#include "base/Log.h"
#include "base/Text.h"
#include "service/common/DiskRoom.h"

namespace service {

namespace fs = std::filesystem;

namespace {

/// Takes less than a second.
constexpr int64_t kLargestReadAgain = 256 << 20;
/// A disk damages files without a trace in their dates.
constexpr int64_t kReadAgainAfterUs = 24LL * 3600 * 1'000'000;
/// Of an upload; the shorter one while others need its room.
constexpr auto kLongestPause = std::chrono::days(30);
constexpr auto kPauseOnFullDisk = std::chrono::days(1);
constexpr int64_t kLittleRoom = 1 << 30;

bool isOpenAt(const base::File& file, const fs::path& path) {
  struct stat open {};
  struct stat named {};
  return ::fstat(file.descriptor(), &open) == 0 && ::stat(path.c_str(), &named) == 0 &&
         open.st_dev == named.st_dev && open.st_ino == named.st_ino;
}

/// Makes the name of a content survive a power cut. Its folder may be new as well.
bool syncFolders(const fs::path& content) {
  return base::syncPath(content.parent_path()) &&
         base::syncPath(content.parent_path().parent_path());
}

/// Earlier versions wrote contents to a journal too, and left it to the system when the files reach
/// the disk. Each record: 8 bytes that all of one round share, the digest, the size (-1 takes the
/// content back), the bytes.
std::map<std::string, std::string> contentsOfJournal(const base::File& journal) {
  constexpr size_t kHead = 36;
  constexpr int64_t kLargest = 512 << 10;
  std::map<std::string, std::string> contents;
  std::string round;
  for (int64_t at = 0;;) {
    std::string head(kHead, '\0');
    if (journal.readAt(at, head.data(), kHead) != kHead) return contents;
    if (at == 0) round = head.substr(0, 8);
    int64_t size = 0;
    std::memcpy(&size, head.data() + 28, sizeof size);
    if (!head.starts_with(round) || size < -1 || size > kLargest) return contents;
    const std::string sha1 = head.substr(8, 20);
    at += kHead;
    if (size == -1) {
      contents.erase(sha1);
      continue;
    }
    std::string bytes(static_cast<size_t>(size), '\0');
    if (journal.readAt(at, bytes.data(), bytes.size()) != bytes.size()) return contents;
    if (base::sha1(bytes) != sha1) return contents;
    contents[sha1] = std::move(bytes);
    at += size;
  }
}

fs::path withFolders(fs::path folder) {
  base::dropLink(folder / "arriving");
  fs::create_directories(folder / "arriving");
  fs::create_directories(ContentStore::wholeFolder(folder));
  fs::remove_all(folder / "copies");
  return folder;
}

}  // namespace

ContentStore::ContentStore(fs::path folder, SmallContents smallContents)
    : folder_(withFolders(std::move(folder))), smallContents_(std::move(smallContents)) {
  endJournal();
  // A power cut would take the names of new folders, with all that is in them.
  if (!syncFolders(folder_ / "whole")) base::logError("content", "cannot sync " + folder_.string());
  dropAbandoned();  // on a full disk no upload begins, which would do it
}

void ContentStore::endJournal() {
  const auto journal = base::File::open(folder_ / "journal", base::FileMode::read);
  if (!journal) return;
  for (const auto& [sha1, bytes] : contentsOfJournal(*journal)) {
    if (!add(sha1, bytes)) return;
  }
  // Contents of earlier rounds are in files alone.
  std::error_code ignored;
  if (::syncfs(journal->descriptor()) == 0) fs::remove(folder_ / "journal", ignored);
}

fs::path ContentStore::wholeFolder(const fs::path& folder) {
  return folder / "whole";
}

fs::path ContentStore::path(std::string_view sha1) const {
  const std::string name = base::toHex(sha1);
  return wholeFolder(folder_) / name.substr(0, 2) / name;
}

fs::path ContentStore::arrivingPath(std::string_view name) const {
  return folder_ / "arriving" / base::toHex(name);
}

void ContentStore::dropAbandoned() const {
  const auto longest = room() < kLittleRoom ? kPauseOnFullDisk : kLongestPause;
  const auto oldest = fs::file_time_type::clock::now() - longest;
  std::error_code error;
  for (fs::directory_iterator each(folder_ / "arriving", error), end; !error && each != end;
       each.increment(error)) {
    std::error_code gone;
    if (each->last_write_time(gone) < oldest && !gone) fs::remove(each->path(), gone);
  }
}

std::optional<int64_t> ContentStore::size(std::string_view sha1) const {
  const auto content = open(sha1);
  if (!content) return std::nullopt;
  return content->size();
}

std::optional<OpenContent> ContentStore::open(std::string_view sha1) const {
  // First, since a file of the same content may be one that the disk has damaged.
  auto bytes = smallContents_ ? smallContents_(std::string(sha1)) : std::nullopt;
  if (bytes) return OpenContent(std::move(*bytes));
  auto file = base::File::open(path(sha1), base::FileMode::read);
  if (!file) return std::nullopt;
  return OpenContent(std::move(*file));
}

fs::path ContentStore::withFile(std::string_view sha1) const {
  const auto bytes = smallContents_ ? smallContents_(std::string(sha1)) : std::nullopt;
  if (!bytes) return path(sha1);
  // Not among the contents: it would bring one back that is removed meanwhile.
  const fs::path copy = copyPath(sha1);
  std::error_code missing;
  if (fs::file_size(copy, missing) != bytes->size() || missing) {
    // Whoever cannot open it reports that.
    (void)base::replaceFile(copy, *bytes, base::Durable::process);
  }
  return copy;
}

fs::path ContentStore::copyPath(std::string_view sha1) const {
  return folder_ / "copies" / base::toHex(sha1);
}

bool ContentStore::hasFile(std::string_view sha1, int64_t size) const {
  std::error_code error;
  return fs::file_size(path(sha1), error) == static_cast<uintmax_t>(size) && !error;
}

bool ContentStore::hasWholeFile(std::string_view sha1, int64_t size) const {
  if (!hasFile(sha1, size)) return false;
  const std::string state = base::fileState(path(sha1));  // as it was before it is read
  const auto file = base::File::open(path(sha1), base::FileMode::read);
  // Too many are open just now: that says nothing about this one.
  if (!file) return true;
  if (size <= kLargestReadAgain) return hasDigest(*file, sha1);
  if (!takesLongToRead(sha1, size)) return true;
  if (!hasDigest(*file, sha1)) return false;
  const std::lock_guard lock(foundWholeMutex_);
  foundWhole_.insert_or_assign(std::string(sha1), Reading{state, base::clock().monotonicUs()});
  return true;
}

bool ContentStore::takesLongToRead(std::string_view sha1, int64_t size) const {
  if (size <= kLargestReadAgain) return false;
  const std::lock_guard lock(foundWholeMutex_);
  const auto found = foundWhole_.find(sha1);
  if (found == foundWhole_.end() || found->second.state != base::fileState(path(sha1))) return true;
  return base::clock().monotonicUs() - found->second.time >= kReadAgainAfterUs;
}

bool ContentStore::hasDigest(const base::File& file, std::string_view sha1) const {
  base::Sha1 digest;
  std::string piece(base::kDigestPiece, '\0');
  for (;;) {
    if (isStopped_) throw std::runtime_error("the cloud ends");
    const auto count = file.read(piece.data(), piece.size());
    if (!count) return false;
    if (*count == 0) return digest.finish() == sha1;
    digest.add({piece.data(), *count});
  }
}

int64_t ContentStore::room() const {
  return diskRoom(folder_);
}

bool ContentStore::add(std::string_view sha1, std::string_view bytes) {
  if (std::ssize(bytes) > room()) return false;
  // Also where there is such a file: it may not have reached the disk, and a sync proves nothing
  // when an earlier one has failed. What a kill leaves is dropped with abandoned uploads.
  const std::string name = base::unusedNameBeside({}).string();
  const auto file = base::File::open(arrivingPath(name), base::FileMode::write);
  if (file && file->write(bytes) && acceptArrived(name, *file, sha1)) return true;
  std::error_code ignored;
  fs::remove(arrivingPath(name), ignored);
  return false;
}

void ContentStore::remove(std::string_view sha1) {
  const auto file = std::make_shared<std::optional<base::File>>(
      base::File::open(path(sha1), base::FileMode::read));
  std::error_code ignored;
  fs::remove(path(sha1), ignored);
  fs::remove(copyPath(sha1), ignored);
  for (const char* const kind : {".pdf", ".zip"}) {
    fs::remove(previewFolder() / (base::toHex(sha1) + kind), ignored);
  }
  removeThumbnails(sha1);
  // The disk needs a second to free a long film, and begins when nobody has it open any more.
  // Whoever calls may have the lock of the cloud.
  base::globalExecutor()->post([file] { file->reset(); });
}

bool ContentStore::acceptArrived(std::string_view name, const base::File& file,
                                 std::string_view sha1) {
  if (!file.sync()) return false;
  {
    std::lock_guard lock(moveMutex_);
    if (isOpenAt(file, arrivingPath(name))) {
      std::error_code error;
      fs::create_directories(path(sha1).parent_path(), error);
      fs::rename(arrivingPath(name), path(sha1), error);
      // What lies there may be the damaged one that this was to replace.
      if (error) return false;
      removeThumbnails(sha1);
    }
  }
  return hasFile(sha1, file.size()) && syncFolders(path(sha1));
}

fs::path ContentStore::thumbnailPath(std::string_view sha1, int side) const {
  return folder_ / "thumbnails" / base::toHex(sha1) / std::to_string(side);
}

void ContentStore::keepThumbnail(std::string_view sha1, int side, std::string_view picture) const {
  // One that is not kept is made again.
  if (std::ssize(picture) > room()) return;
  (void)base::replaceFile(thumbnailPath(sha1, side), picture, base::Durable::process);
  if (!size(sha1)) removeThumbnails(sha1);
}

void ContentStore::removeThumbnails(std::string_view sha1) const {
  std::error_code ignored;
  fs::remove_all(thumbnailPath(sha1, 0).parent_path(), ignored);
}

}  // namespace service
