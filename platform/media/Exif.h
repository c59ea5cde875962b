#pragma once

#include <QByteArray>

#include "platform/media/MediaFacts.h"

namespace platform::media {

/// Date, place and screenshot mark from the start of a JPEG file, or from a block that begins with
/// "Exif". What is missing or damaged stays unset. Any thread.
MediaFacts readExif(const QByteArray& bytes);

}  // namespace platform::media
