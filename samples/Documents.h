#pragma once

#include <cstdint>
#include <string>

namespace samples {

/// A little tune as WAV.
std::string song(uint64_t number, int seconds);
/// One page of text as PDF; ASCII only.
std::string pdf(const std::string& text);

}  // namespace samples
