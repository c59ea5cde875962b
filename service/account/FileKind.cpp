#include "service/account/FileKind.h"

#include "base/Text.h"
#include "platform/media/MediaNames.h"
#include "sdk/cloud/net/xpToolkit.h"

namespace service {

FileKind fileKind(std::string_view name) {
  // The clients' own table is older than what phones photograph in today.
  if (platform::media::isPictureName(name)) return FileKind::picture;
  if (platform::media::isVideoName(name)) return FileKind::film;
  if (base::toLower(name).ends_with(".csv")) return FileKind::document;  // a table for office apps
  return static_cast<FileKind>(xpToolkit::file_type(name));
}

}  // namespace service
