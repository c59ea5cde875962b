#pragma once

#include <QString>

namespace platform {

/// For people to read: "512B", "1.5KB", "2TB".
QString fileSizeText(int64_t bytes);

}  // namespace platform
