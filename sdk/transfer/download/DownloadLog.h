#pragma once

#include "platform/foundation/Log.h"

inline const QString kDownloadLog = QStringLiteral("Download");
