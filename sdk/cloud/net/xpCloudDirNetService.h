#pragma once

#include <string>

#include "sdk/cloud/net/Items.h"
#include "sdk/cloud/net/xpNetService.h"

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
};

}  // namespace cloud

/// Asks for the changes of a directory, a page at a time. Any thread.
class xpCloudDirNetService {
 public:
  /// Upward asks for what is newer than the version, else for what follows it in the first load.
  static void sendRecv(const cloud::Login& login, const cloud::Dirkey& dirkey,
                       const std::string& localVersion, bool upward,
                       cloud::MessageBlock<cloud::DirPage> callback);
};
