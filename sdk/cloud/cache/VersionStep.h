#pragma once

#include <optional>
#include <string>

namespace cloud {

/// Where a page leads a cached list. A page is stored only on top of the version that it was
/// requested for: after a failed write or an overtaken response, the stored version would otherwise
/// stand for entries that are missing, and the service would never send them again.
struct VersionStep {
  /// nullopt for a page that replaces the whole list.
  std::optional<std::string> from;
  std::string to;

  bool replaces() const { return !from; }
  bool follows(const std::string& stored) const { return !from || *from == stored; }
};

}  // namespace cloud
