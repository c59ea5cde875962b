#pragma once

#include <QString>

namespace platform {

/// Unpacks a zip archive over the folder, which is made when missing. Nothing is changed unless the
/// whole archive can be read, is free of links and of names that are unreadable, occur twice or
/// lead out of the folder, and unpacks to no more than the cap. Any thread; blocks.
bool unzip(const QString& archive, const QString& folder, int64_t cap = 256 << 20);

}  // namespace platform
