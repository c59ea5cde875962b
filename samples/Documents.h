#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace samples {

struct SongTags {
  std::string singer;
  std::string album;
};
/// A little tune as WAV.
std::string song(uint64_t number, int seconds, const SongTags& tags = {});
/// One page of text as PDF; ASCII only.
std::string pdf(const std::string& text);
/// A word processor's document with a paragraph for each line, which may hold no markup.
std::string docx(const std::vector<std::string>& lines);

}  // namespace samples
