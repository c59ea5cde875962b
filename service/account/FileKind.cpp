#include "service/account/FileKind.h"

#include "base/Text.h"
#include "sdk/cloud/net/xpToolkit.h"

namespace service {
namespace {

/// What phones photograph in today. The client's own table is older than that.
bool isHeif(std::string_view name) {
  const std::string lower = base::toLower(name);
  return lower.ends_with(".heic") || lower.ends_with(".heif");
}

}  // namespace

FileKind fileKind(std::string_view name) {
  return isHeif(name) ? FileKind::picture : static_cast<FileKind>(xpToolkit::file_type(name));
}

}  // namespace service
