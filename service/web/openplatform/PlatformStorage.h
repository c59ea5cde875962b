#pragma once

#include "service/web/openplatform/PlatformState.h"

namespace service::openplatform {

/// The storage that the open platform offers to apps: files in blocks, and small records. It lies
/// in memory, holds little, and is apart from the cloud's own content.
void addStorage(Web& web, const std::shared_ptr<PlatformState>& state);

}  // namespace service::openplatform
