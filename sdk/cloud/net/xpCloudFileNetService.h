#pragma once

#include <string>

#include "sdk/cloud/net/Items.h"
#include "sdk/cloud/net/xpNetService.h"

namespace cloud {

/// What changed in one category of files, as one response of the service tells it.
struct CategoryPage {
  std::string version;
  int finishFlag = 0;
  /// None of both with a failure.
  FileList added;
  FileList removed;

  bool finished() const { return finishFlag != 0; }
  bool hasEntries() const { return !(added->empty() && removed->empty()); }
};

}  // namespace cloud

/// Asks for the files of a category, a page at a time. Any thread.
class xpCloudFileNetService {
 public:
  /// Upward asks for what is newer than the version, else for what follows it in the first load.
  static void sendRecv(const cloud::Login& login, int category, const std::string& localVersion,
                       bool upward, cloud::MessageBlock<cloud::CategoryPage> callback);
};
