#pragma once

#include "service/web/Web.h"

namespace service {

/// Pictures that the client shows: behind the welcome, beside the tip for a full disk, and for a
/// folder that is saved from a link.
extern const WebService kProductPictures;

inline constexpr auto kFolderPicture = "/pictures/folder.png";

}  // namespace service
