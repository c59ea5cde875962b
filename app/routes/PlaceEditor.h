#pragma once

#include <memory>
#include <vector>

class ZelvarFile;

namespace route {

/// Pushes the editor of the place where photos were taken.
struct PlaceEditor {
  std::vector<std::shared_ptr<ZelvarFile>> files;
};

}  // namespace route
