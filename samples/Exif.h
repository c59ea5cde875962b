#pragma once

#include "samples/Photo.h"

namespace samples {

/// The JPEG segment that holds a photo's date and place; empty when it has neither.
std::string exifSegment(const QDateTime& taken, const std::optional<Place>& place);

}  // namespace samples
