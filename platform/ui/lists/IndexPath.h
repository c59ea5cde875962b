#pragma once

#include <compare>

namespace ui {

/// The place of one item in a list of sections.
struct IndexPath {
  int section = -1;
  int item = -1;

  bool isValid() const { return section >= 0 && item >= 0; }
  auto operator<=>(const IndexPath&) const = default;
};

}  // namespace ui
