#pragma once

#include <cstdint>

namespace platform {

/// What the process that reads a PDF file is asked for. Both sides come from one build, so they
/// exchange these structs as they lie in memory. The process first sends one byte, before it looks
/// at the file; each answer is its size as a uint32_t and then its bytes.
struct PdfRequest {
  enum Action : int32_t {
    open,     // `page` is the size of the password that follows; answers PdfSummary
    measure,  // answers the width and height in points, two doubles
    paint,    // answers the pixels on white, four bytes each, or nothing
  };
  Action action;
  int32_t page = 0;
  int32_t width = 0;  // of the picture, in pixels
  int32_t height = 0;
  /// Of the whole page that the picture is a part of, from this corner; 0 when it is the whole.
  int32_t pageWidth = 0;
  int32_t pageHeight = 0;
  int32_t left = 0;
  int32_t top = 0;
};

struct PdfSummary {
  enum State : int32_t { ready, locked, broken } state;
  int32_t pageCount;
};

}  // namespace platform
