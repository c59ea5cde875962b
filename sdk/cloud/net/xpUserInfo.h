#pragma once

#include <cstdint>
#include <string>

#include "sdk/cloud/net/Items.h"

namespace zelvar {

/// The account of the signed-in user, with what the service lets this client do and show.
struct xpUserInfo {
  uint64_t uin = 0;
  std::string nickname;
  std::string logo;
  cloud::Dirkey mainkey;  // the root directory
  uint64_t total_space = 0;
  uint64_t used_space = 0;
  bool pwdOpen = false;  // the separate access password is on

  uint32_t filepath_max_len = 0;
  uint32_t filename_max_len = 0;
  uint32_t dir_level_max = 0;
  uint32_t maxBatchDirDeleteNumber = 0;
  uint32_t maxBatchFileDeleteNumber = 0;
  uint32_t maxBatchDirMoveNumber = 0;
  uint32_t maxBatchFileMoveNumber = 0;
  uint32_t maxBatchDirRestoreNumber = 0;
  uint32_t maxBatchFileRestoreNumber = 0;
  uint32_t maxBatchDirClearNumber = 0;
  uint32_t maxBatchFileClearNumber = 0;

  int64_t serverTime = 0;
  int64_t startTime = 0;  // of the splash picture
  int64_t endTime = 0;
  std::string imageUrl;
  bool flashClickEnable = false;
  std::string flashTargetUrl;
  int64_t flashDuration = 0;

  std::string appRecommendationUrl;
  std::string helpUrl;
  std::string kxOfflineDetailUrl;
  std::string agreementUrl;
  std::string pwdForgetUrl;
  uint64_t pluginSwitch = 0;
};

/// A group (organisation) space that the user belongs to.
struct xpGroupInfo {
  uint64_t groupId = 0;
  cloud::Dirkey mainkey;
  uint64_t total_space = 0;
  uint64_t used_space = 0;
  std::string logo;
};

}  // namespace zelvar
