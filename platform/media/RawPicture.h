#pragma once

#include <QIODevice>
#include <QSize>

namespace platform::media {

/// The size of a photo in a camera's own format, of which nobody here can read more than the
/// thumbnail at its start. Empty for an ordinary TIFF file. Any thread.
QSize rawPictureSize(QIODevice& file);

}  // namespace platform::media
