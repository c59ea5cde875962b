#pragma once

#include <QString>

namespace route {

/// Pushes the cloud photos that have a tag or were taken at a place.
struct Photos {
  enum class Source { place = 0, tag = 1 };

  Source source = Source::tag;
  QString name;
};

}  // namespace route
