#pragma once

#include <QByteArray>

#include "platform/media/MediaFacts.h"

namespace platform::media {

// Both read the start of a JPEG file, or a block that begins with "Exif". What is missing or
// damaged stays unset. Any thread.

/// Date, place and screenshot mark.
MediaFacts readExif(const QByteArray& bytes);
Shot shotOf(const QByteArray& bytes);

}  // namespace platform::media
