#include "sdk/runtime/http/CHttpChunker.h"

#include <algorithm>
#include <cctype>
#include <charconv>

#include "base/Format.h"

namespace {
constexpr size_t kMostDigits = 16;
constexpr size_t kLongestTrailer = 2048;
}  // namespace

bool CHttpChunker::CheckBuffer(std::string_view& bytes, CDataWriter& writer) {
  while (!bytes.empty() && state_ != State::end) {
    switch (state_) {
      case State::size:
        if (!ReadSize(bytes)) return false;
        break;
      case State::sizeLine:
        if (SkipLine(bytes)) state_ = State::data;
        break;
      case State::data: {
        const std::string_view piece = bytes.substr(0, std::min<uint64_t>(left_, bytes.size()));
        if (!writer.Write(piece)) {
          storageFull_ = true;
          return Fail(base::format("Error Chunker Write Fail,dwLen=[%zu]", piece.size()));
        }
        bytes.remove_prefix(piece.size());
        left_ -= piece.size();
        if (left_ == 0) state_ = State::dataEnd;
        break;
      }
      case State::dataEnd:
        if (SkipLine(bytes)) state_ = State::size;
        break;
      case State::lastLine:
        if (SkipLine(bytes)) state_ = State::trailer;
        break;
      case State::trailer:
        if (!ReadTrailer(bytes)) return false;
        break;
      case State::end:
        break;
    }
  }
  return true;
}

bool CHttpChunker::Fail(std::string why) {
  failure_ = std::move(why);
  return false;
}

bool CHttpChunker::ReadSize(std::string_view& bytes) {
  while (!bytes.empty() && std::isxdigit(static_cast<unsigned char>(bytes.front()))) {
    if (digits_.size() == kMostDigits)
      return Fail(base::format("Chunker HexDigit > MAXNUM_SIZE[%zu]", kMostDigits));
    digits_ += bytes.front();
    bytes.remove_prefix(1);
  }
  if (bytes.empty()) return true;  // more digits may come
  if (digits_.empty()) return Fail(base::format("Chunker HexDigitLen = 0 [%d]", bytes.front()));
  std::from_chars(digits_.data(), digits_.data() + digits_.size(), left_, 16);
  digits_.clear();
  state_ = left_ > 0 ? State::sizeLine : State::lastLine;
  return true;
}

/// True once the line has ended; a line end may come in two pieces.
bool CHttpChunker::SkipLine(std::string_view& bytes) {
  while (!bytes.empty()) {
    const char byte = bytes.front();
    bytes.remove_prefix(1);
    if (std::exchange(previous_, byte) == '\r' && byte == '\n') return true;
  }
  return false;
}

/// Up to and with the first empty line.
bool CHttpChunker::ReadTrailer(std::string_view& bytes) {
  while (!bytes.empty()) {
    if (trailer_.size() == kLongestTrailer)
      return Fail(base::format(
          "Error Chunker dwToReadData[%zu] > m_dwTrailerBufTotalLen[%zu],Let bComplete",
          bytes.size(), kLongestTrailer));
    trailer_ += bytes.front();
    bytes.remove_prefix(1);
    if (trailer_ == "\r\n" || trailer_.ends_with("\r\n\r\n")) {
      state_ = State::end;
      return true;
    }
  }
  return true;
}
