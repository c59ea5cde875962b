#pragma once

#include <string_view>

/// What the name of a file tells. The phone's camera roll and the cloud ask the same table, so that
/// whatever is backed up as a photo is one there, too. Any thread.
namespace platform::media {

/// Also pictures that nobody here can show: they are the user's, and have to be backed up.
bool isPictureName(std::string_view fileName);
bool isVideoName(std::string_view fileName);
/// A camera's own format, of which nobody here can read the picture.
bool isRawPictureName(std::string_view fileName);

}  // namespace platform::media
