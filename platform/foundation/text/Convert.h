#pragma once

#include <QByteArray>
#include <string_view>

namespace platform {

/// Qt's bytes where base/ is called, and back.

/// Borrowed: keep the array as long.
inline std::string_view viewOf(const QByteArray& bytes) {
  return {bytes.constData(), static_cast<size_t>(bytes.size())};
}
/// A copy, never null.
inline QByteArray bytesOf(std::string_view bytes) {
  return {bytes.empty() ? "" : bytes.data(), static_cast<qsizetype>(bytes.size())};
}

}  // namespace platform
