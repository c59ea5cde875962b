#include "sdk/runtime/http/CDataWriter.h"

namespace {
constexpr size_t kFileCache = 512'000;
}

std::optional<CDataWriter> CDataWriter::OpenFile(const std::filesystem::path& path) {
  CDataWriter writer;
  writer.file_ = base::File::open(path, base::FileMode::append);
  const int64_t size = writer.file_ ? writer.file_->size() : -1;
  if (size < 0) return std::nullopt;
  writer.length_ = static_cast<uint64_t>(size);
  return writer;
}

bool CDataWriter::Write(std::string_view bytes) {
  if (!(file_ ? WriteToFile(bytes) : WriteToMemory(bytes))) return false;
  length_ += bytes.size();
  speed_.AddTransferLen(bytes.size());
  return true;
}

bool CDataWriter::WriteToMemory(std::string_view bytes) {
  if (bytes_.size() + bytes.size() > mostInMemory_) return false;
  bytes_ += bytes;
  return true;
}

/// Small pieces are collected first.
bool CDataWriter::WriteToFile(std::string_view bytes) {
  const bool large = bytes.size() > kFileCache / 2;
  if ((large || bytes_.size() + bytes.size() > kFileCache) && !Flush()) return false;
  if (large) return file_->write(bytes);
  bytes_ += bytes;
  return true;
}

bool CDataWriter::Flush() {
  if (!file_ || bytes_.empty()) return true;
  const bool stored = file_->write(bytes_);
  bytes_.clear();
  return stored;
}

bool CDataWriter::SetLength0() {
  bytes_.clear();
  length_ = 0;
  return !file_ || file_->truncate(0);
}
