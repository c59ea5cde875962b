#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "sdk/link/wire/QelData.h"

/// Reads the frames of one stream. A response may come in pieces: a frame that announces them, then
/// pieces with a shorter head until one is marked as the last.
class TlvHelper {
 public:
  /// That of the frame that comes next.
  uint32_t headLength() const { return inPieces_ ? kPieceHead : kFrameHead; }
  /// The whole frame's length as its head tells it; nullopt when the head is malformed.
  std::optional<uint32_t> frameLength(std::string_view head) const;

  /// Takes a whole frame and marks it with its place in the stream.
  QelDataPtr take(std::string_view frame);

 private:
  static constexpr uint32_t kFrameHead = 8;
  static constexpr uint32_t kPieceHead = 5;

  bool inPieces_ = false;
  int64_t seqNo_ = 0;
  int32_t count_ = 0;
};
