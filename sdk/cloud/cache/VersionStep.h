#pragma once

#include <optional>
#include <string>

namespace cloud {

/// Where a page leads a cached list. A page is stored by compare and swap, on top of the version
/// that it was requested for: after a failed write or an overtaken response, the stored version
/// would otherwise stand for entries that are missing, and the service would never send them again.
struct VersionStep {
  /// nullopt for a page that replaces the whole list.
  std::optional<std::string> from;
  std::string to;

  /// For a page that was requested from a version; the first page has none.
  static VersionStep behind(const std::string& from, const std::string& to) {
    return {.from = from.empty() ? std::nullopt : std::optional(from), .to = to};
  }

  bool replaces() const { return !from; }
  bool follows(const std::string& stored) const { return !from || *from == stored; }
};

}  // namespace cloud
