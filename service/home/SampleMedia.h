#pragma once

#include <cstdint>
#include <string>

namespace service {

/// Pictures and sounds made up from a number; the same number gives the same bytes. Slow.

struct SampleSize {
  int width = 1200;
  int height = 900;
};

/// A landscape as JPEG.
std::string samplePicture(uint64_t number, SampleSize size = {});
/// A little tune as WAV.
std::string sampleSong(uint64_t number, int seconds);
/// One page of text as PDF; ASCII only.
std::string samplePdf(const std::string& text);

}  // namespace service
