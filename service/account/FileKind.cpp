#include "service/account/FileKind.h"

#include "sdk/cloud/net/xpToolkit.h"

namespace service {

FileKind fileKind(std::string_view name) {
  return static_cast<FileKind>(xpToolkit::file_type(name));
}

}  // namespace service
