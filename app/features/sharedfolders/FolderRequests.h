#pragma once

#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarDir.h"

/// What requests about shared folders need. Main thread.
namespace sharedfolders {

/// Items of the user's own cloud that are to be copied into a shared folder.
struct OwnItems {
  ZelvarDirList dirs = {};
  ZelvarFileList files = {};
  /// The folder in which they lie.
  QByteArray srcDirkey = {};

  bool isEmpty() const { return dirs.isEmpty() && files.isEmpty(); }
};

/// With the key of its top folder, this names a shared folder in every request.
uint64_t ownerUinOf(const ZelvarDir& rootDir);

ZelvarSDK& sdk();

}  // namespace sharedfolders
