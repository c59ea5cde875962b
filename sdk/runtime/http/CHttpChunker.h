#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "sdk/runtime/http/CDataWriter.h"

/// Takes the chunked coding off a response's body. The body counts as complete as soon as the last
/// chunk shows, or, when trailers were announced, behind them; the rest of the coding is still
/// taken off what follows on the connection.
class CHttpChunker {
 public:
  explicit CHttpChunker(bool withTrailer) : withTrailer_(withTrailer) {}

  /// Takes bytes of the coding; what belongs to the next response stays. False when they are
  /// malformed or cannot be kept.
  bool CheckBuffer(std::string_view& bytes, CDataWriter& writer);
  bool IsBodyComplete() const {
    return state_ == State::end || (state_ >= State::lastLine && !withTrailer_);
  }
  /// The chunked body has been read completely.
  bool IsAtEnd() const { return state_ == State::end; }
  bool WasStorageFull() const { return storageFull_; }
  /// Why CheckBuffer() failed, for the log.
  const std::string& GetFailure() const { return failure_; }
  /// The header lines behind the body, with the empty one that ends them.
  const std::string& GetTrailer() const { return trailer_; }

 private:
  enum class State { size, sizeLine, data, dataEnd, lastLine, trailer, end };

  bool Fail(std::string why);
  bool ReadSize(std::string_view& bytes);
  bool SkipLine(std::string_view& bytes);
  bool ReadTrailer(std::string_view& bytes);

  bool withTrailer_;
  State state_ = State::size;
  std::string digits_;
  uint64_t left_ = 0;  // of the chunk
  char previous_ = 0;
  std::string trailer_;
  std::string failure_;
  bool storageFull_ = false;
};
