#pragma once

#include <cstdint>

namespace service {

/// What a reader process is asked for; the open file comes along. Both sides come from one build,
/// so it travels as it lies in memory. The answer is two texts, each behind its size as a uint32_t:
/// a thumbnail and nothing, or the two fields of ContentFacts.
struct MediaRequest {
  /// Of the thumbnail; 0 asks for the facts.
  int32_t side = 0;
  /// A FileKind.
  int32_t kind = 0;
};

}  // namespace service
