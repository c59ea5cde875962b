#pragma once

namespace route {

/// Pushes the settings of the photo backup.
struct BackupSettings {};

}  // namespace route
