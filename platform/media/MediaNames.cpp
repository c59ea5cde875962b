#include "platform/media/MediaNames.h"

#include <algorithm>
#include <initializer_list>

#include "base/Text.h"

namespace platform::media {
namespace {

bool hasExtension(std::string_view fileName, std::initializer_list<std::string_view> known) {
  const size_t dot = fileName.rfind('.');
  return dot != std::string_view::npos &&
         std::ranges::count(known, base::toLower(fileName.substr(dot + 1))) > 0;
}

}  // namespace

bool isPictureName(std::string_view fileName) {
  return isRawPictureName(fileName) ||
         hasExtension(fileName, {"jpg", "jpeg", "png", "heic", "heif", "gif", "bmp", "webp", "tif",
                                 "tiff", "avif"});
}

bool isVideoName(std::string_view fileName) {
  return hasExtension(fileName, {"mov", "mp4", "m4v", "3gp", "3g2", "mkv", "webm", "avi", "mts",
                                 "m2ts", "mpg", "mpeg", "wmv", "flv", "vob"});
}

bool isRawPictureName(std::string_view fileName) {
  return hasExtension(fileName,
                      {"dng", "cr2", "cr3", "nef", "arw", "orf", "rw2", "raf", "pef", "srw"});
}

}  // namespace platform::media
