#pragma once

#include <cstdint>
#include <string>

namespace samples {

struct SongTags {
  std::string singer;
  std::string album;
};
/// A little tune as WAV.
std::string song(uint64_t number, int seconds, const SongTags& tags = {});
/// One page of text as PDF; ASCII only.
std::string pdf(const std::string& text);

}  // namespace samples
