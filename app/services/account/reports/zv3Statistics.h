#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

/// The codes of the events that screens report. Screens know them by their place, so the order must
/// stay.
inline constexpr std::array<int32_t, 187> zv3Statistics = [] {
  struct Run {
    int32_t first;
    int32_t last;
  };
  constexpr Run runs[] = {
      {30001, 30007},                           // 0: the Recent tab
      {31001, 31030},                           // 7: the Files tab
      {32001, 32011},                           // 37: the Photos tab
      {33001, 33018},                           // 48: the Me tab
      {33020, 33030},                           // 66: settings
      {34001, 34007},                           // 77: the upload sheet
      {34018, 34018}, {34017, 34017},           // 84: the photo picker
      {34008, 34016},                           // 86: the transfer list
      {35001, 35027},                           // 95: previews
      {36001, 36020},                           // 122
      {1, 5},         {7, 7},         {9, 11},  // 142: the settings that are reported daily
      {1001, 1002},                             // 151: application events
      {37001, 37009},                           // 153
      {38001, 38012},                           // 162: shared folders
      {39001, 39011},                           // 174
      {40001, 40002},                           // 185: wake-ups in the background
  };
  std::array<int32_t, 187> codes{};
  size_t place = 0;
  for (const Run& run : runs) {
    for (int32_t code = run.first; code <= run.last; ++code) codes.at(place++) = code;
  }
  return codes;
}();
static_assert(zv3Statistics.back() == 40002);
