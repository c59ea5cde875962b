#pragma once

#include <functional>
#include <string>
#include <vector>

#include "sdk/cloud/net/Items.h"

/// Links that show a user's files to others. Holds no state; any thread.
class xpCloudShareBiz {
 public:
  /// Makes a link for directories, files and notes; an empty one with a failure.
  void checkShareFile(const cloud::DirList& dirs, const cloud::FileList& files,
                      const std::vector<std::string>& noteIds,
                      std::function<void(const std::string& link, int code)> block);
  /// Copies what lies behind a link into a directory of the user's own.
  void saveShareData(const std::string& shareKey, const cloud::Dirkey& destination,
                     std::function<void(int code)> block);
};
