#include "service/account/CommitWriter.h"

#include <algorithm>

namespace service {
namespace {

/// Before each page in the log. Its second number is 0 unless the page ends a commit.
constexpr int kHeadSize = 24;
/// SQLite's files write no more at once, and take the rest for written.
constexpr int64_t kMostAtOnce = (128 << 10) - 1;

bool endsCommit(const char* head) {
  return std::any_of(head + 4, head + 8, [](char byte) { return byte != 0; });
}

}  // namespace

void CommitWriter::attach(sqlite3_file& log) {
  system_ = log.pMethods;
  static_cast<sqlite3_io_methods&>(*this) = *system_;
  xWrite = writeLater;
  xRead = afterWriting<&sqlite3_io_methods::xRead>;
  xTruncate = afterWriting<&sqlite3_io_methods::xTruncate>;
  xSync = afterWriting<&sqlite3_io_methods::xSync>;
  xFileSize = afterWriting<&sqlite3_io_methods::xFileSize>;
  log.pMethods = this;
}

CommitWriter& CommitWriter::of(sqlite3_file* log) {
  return const_cast<CommitWriter&>(static_cast<const CommitWriter&>(*log->pMethods));
}

/// A failure reaches the transaction that it belongs to, since nothing waits beyond its commit.
int CommitWriter::writeLater(sqlite3_file* log, const void* bytes, int size, sqlite3_int64 offset) {
  CommitWriter& self = of(log);
  const auto* const text = static_cast<const char*>(bytes);
  const bool isHead = size == kHeadSize;
  const bool isWhole = !isHead && self.isLastPage_;
  self.isLastPage_ = isHead && endsCommit(text);
  // A large transaction changes pages, and the heads of all, that are in the log already. No page
  // follows the last of these heads, so that it would wait for the next commit.
  const bool isWrittenAgain = offset > 0 && offset < self.end_;
  if (isWrittenAgain || offset != self.end_ || std::ssize(self.waiting_) + size > kMostAtOnce) {
    if (const int result = self.write(log); result != SQLITE_OK) return result;
    if (isWrittenAgain) return self.system_->xWrite(log, bytes, size, offset);
    self.end_ = offset;
  }
  self.waiting_.append(text, static_cast<size_t>(size));
  self.end_ += size;
  return isWhole ? self.write(log) : SQLITE_OK;
}

template <auto method, class... Arguments>
int CommitWriter::afterWriting(sqlite3_file* log, Arguments... arguments) {
  CommitWriter& self = of(log);
  const int result = self.write(log);
  return result == SQLITE_OK ? (self.system_->*method)(log, arguments...) : result;
}

int CommitWriter::write(sqlite3_file* log) {
  if (waiting_.empty()) return SQLITE_OK;
  const int64_t offset = end_ - std::ssize(waiting_);
  const int result =
      system_->xWrite(log, waiting_.data(), static_cast<int>(waiting_.size()), offset);
  if (result != SQLITE_OK) end_ = offset;
  waiting_.clear();
  return result;
}

}  // namespace service
