#pragma once

#include <QString>

namespace web {

/// Whether the client said before the start that links of this scheme are its own.
bool isOwnScheme(const QString& scheme);

}  // namespace web
