#pragma once

#include <functional>
#include <string>

#include "sdk/cloud/net/Items.h"
#include "sdk/cloud/net/Login.h"

namespace cloud {

/// What changed in one directory, as one response of the service tells it.
struct DirPage {
  std::string version;
  /// The service has no more of what it was asked for.
  bool finished = false;
  DirList dirsAdded = makeList<zelvar::DirItem>();
  DirList dirsDeleted = makeList<zelvar::DirItem>();
  FileList filesAdded = makeList<zelvar::FileItem>();
  FileList filesDeleted = makeList<zelvar::FileItem>();

  bool hasEntries() const {
    return !(dirsAdded->empty() && dirsDeleted->empty() && filesAdded->empty() &&
             filesDeleted->empty());
  }
  /// No progress for whoever asked from that version: to go on from this one would undo what there
  /// is.
  bool leadsNowhere(const std::string& asked) const {
    return !finished && !hasEntries() && (version.empty() || version == asked);
  }
  /// The service has lost what it knew at the version that was asked from.
  bool hasLost(const std::string& asked) const {
    return finished && !hasEntries() && version.empty() && !asked.empty();
  }
};

}  // namespace cloud

/// Asks for the changes of a directory, a page at a time. Any thread.
class xpCloudDirNetService {
 public:
  /// Upward asks for what is newer than the version, else for what follows it in the first load.
  static void sendRecv(const cloud::Login& login, const cloud::Dirkey& dirkey,
                       const std::string& localVersion, bool upward,
                       std::function<void(int code, cloud::DirPage page)> callback);
};
