#include "sdk/runtime/http/CDataReader.h"

namespace {
constexpr size_t kWindow = 512'000;
}

std::optional<CDataReader> CDataReader::OpenFile(const std::filesystem::path& path) {
  CDataReader reader;
  reader.file_ = base::File::open(path, base::FileMode::read);
  const int64_t size = reader.file_ ? reader.file_->size() : 0;
  if (size <= 0) return std::nullopt;
  reader.length_ = static_cast<uint64_t>(size);
  return reader;
}

std::string_view CDataReader::GetBuf() {
  const bool inWindow = sent_ >= windowStart_ && sent_ < windowStart_ + window_.size();
  if (!inWindow) {
    if (!file_ || IsAllSent()) return {};
    window_.resize(std::min<uint64_t>(kWindow, length_ - sent_));
    const auto got = file_->readAt(static_cast<int64_t>(sent_), window_.data(), window_.size());
    window_.resize(got.value_or(0));
    windowStart_ = sent_;
  }
  return std::string_view(window_).substr(sent_ - windowStart_);
}

bool CDataReader::MoveSendPos(uint64_t bytes) {
  if (bytes > length_ - sent_) return false;
  sent_ += bytes;
  speed_.AddTransferLen(bytes);
  return true;
}

void CDataReader::Reset(uint64_t position) {
  sent_ = std::min(position, length_);
}
