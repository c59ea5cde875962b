#pragma once

#include "platform/foundation/Error.h"
#include "sdk/cloud/model/ModelTypes.h"

/// Judges the names of picture groups. Main thread.
class ZVAlbumGroupPolicy {
 public:
  /// Asks for the user's groups. Until they have come, duplicates are left to the service.
  static std::shared_ptr<ZVAlbumGroupPolicy> make();

  /// The error's text is for the user.
  platform::Error checkAlbumGroupName(const QString& name) const;

 private:
  bool isDuplicatedName(const QString& name) const;

  ZelvarGroupList groupInfos_;
};
