#include "platform/player/RangeStream.h"

#include <QRegularExpression>
#include <algorithm>
#include <cstring>

#include "base/Log.h"

namespace platform {
namespace {

/// A demuxer goes back and forth between the tracks of a file.
constexpr size_t kKeptBlocks = 16;

/// The size of the whole file; none unless the body is exactly the block at this offset.
std::optional<int64_t> fileSizeIn(const HttpResponse& response, int64_t offset) {
  static const QRegularExpression kRange(R"(^bytes (?:(\d{1,18})-\d+|\*)/(\d{1,18})$)");
  if (response.status == 200 && offset == 0) return response.body.size();
  const auto range =
      kRange.match(QString::fromLatin1(headerValue(response.headers, "Content-Range")));
  if (!range.hasMatch()) return std::nullopt;
  const int64_t size = range.captured(2).toLongLong();
  if (response.status == 416 && size == 0) return 0;
  const bool isBlock = response.status == 206 && range.captured(1) == QString::number(offset) &&
                       response.body.size() == std::min(RangeStream::kBlockSize, size - offset);
  return isBlock ? std::optional(size) : std::nullopt;
}

}  // namespace

int64_t RangeStream::size() {
  std::unique_lock lock(mutex_);
  changed_.wait(lock, [this] { return isClosed_ || size_; });
  return isClosed_ ? -1 : *size_;
}

int64_t RangeStream::read(int64_t offset, char* buffer, int64_t most) {
  const int64_t block = offset / kBlockSize;
  std::unique_lock lock(mutex_);
  wanted_ = block;
  changed_.wait(lock, [&] { return isClosed_ || isPastEnd(offset) || blocks_.contains(block); });
  if (isClosed_) return -1;
  if (isPastEnd(offset)) return 0;
  const QByteArrayView rest = QByteArrayView(blocks_[block]).sliced(offset % kBlockSize);
  const int64_t count = std::min<int64_t>(most, rest.size());
  std::memcpy(buffer, rest.data(), static_cast<size_t>(count));
  return count;
}

void RangeStream::pump() {
  std::vector<int64_t> missing;
  {
    const std::lock_guard lock(mutex_);
    if (isClosed_ || hasFailed()) return;
    for (const int64_t block : {wanted_, wanted_ + 1}) {
      const bool exists = size_ ? !isPastEnd(block * kBlockSize) : block == wanted_;
      if (exists && !blocks_.contains(block) && !calls_.contains(block)) missing.push_back(block);
    }
  }
  for (const int64_t block : missing) fetch(block);
}

void RangeStream::fetch(int64_t block) {
  HttpRequest request = request_;
  const qlonglong first = block * kBlockSize;
  request.headers.append(
      {"Range", QString("bytes=%1-%2").arg(first).arg(first + kBlockSize - 1).toLatin1()});
  const auto answered = [weak = weak_from_this(), block](const HttpResponse& response,
                                                         const Error& error) {
    const auto self = weak.lock();
    if (!self) return;
    self->calls_.erase(block);
    if (!error && self->store(block, response)) return;
    ++self->failures_;
    base::logError("player", "range request failed: status " + std::to_string(response.status) +
                                 ", error " + std::to_string(error.code));
  };
  calls_[block] = HttpClient().fetch(request, answered, Queue::main(), kBlockSize);
}

bool RangeStream::store(int64_t block, const HttpResponse& response) {
  const std::optional<int64_t> size = fileSizeIn(response, block * kBlockSize);
  const std::lock_guard lock(mutex_);
  if (!size || size_.value_or(*size) != *size) return false;
  size_ = size;
  blocks_[block] = response.body;
  if (blocks_.size() > kKeptBlocks) {
    const auto distance = [this](const auto& entry) { return std::abs(entry.first - wanted_); };
    blocks_.erase(std::ranges::max_element(blocks_, {}, distance));
  }
  failures_ = 0;
  changed_.notify_all();
  return true;
}

void RangeStream::close() {
  for (const auto& [block, call] : std::exchange(calls_, {})) call->abandon();
  const std::lock_guard lock(mutex_);
  isClosed_ = true;
  changed_.notify_all();
}

}  // namespace platform
