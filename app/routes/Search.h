#pragma once

#include <functional>

namespace route {

/// Presents the search over the screen.
struct Search {
  std::function<void()> didShow;
  std::function<void()> willHide;
  std::function<void()> didHide;
};

}  // namespace route
