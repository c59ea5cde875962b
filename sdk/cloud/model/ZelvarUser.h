#pragma once

#include "sdk/cloud/model/ZelvarUserConfig.h"

/// The signed-in account, or somebody else by number and name: a member of a shared album, an
/// author, an owner. Times are milliseconds since 1970. Any thread.
class ZelvarUser : public ZelvarModel {
  ZELVAR_MODEL(ZelvarUser, ZelvarModel);
  ZELVAR_FIELD(int64_t, uin, setUin);
  ZELVAR_FIELD(QString, name, setName);
  ZELVAR_FIELD(QByteArray, mainkey, setMainkey);  // of the root directory
  ZELVAR_FIELD(uint64_t, total_space, setTotal_space);
  ZELVAR_FIELD(uint64_t, used_space, setUsed_space);
  ZELVAR_FIELD(QString, logo, setLogo);
  /// The separate access password is on.
  ZELVAR_FIELD_AS("_pwdOpen", bool, isPwdOpen, setPwdOpen);

  // What the service accepts at most.
  ZELVAR_FIELD(uint64_t, filepath_max_len, setFilepath_max_len);
  ZELVAR_FIELD(uint64_t, filename_max_len, setFilename_max_len);
  ZELVAR_FIELD(uint64_t, dir_level_max, setDir_level_max);
  ZELVAR_FIELD(uint64_t, maxBatchDirDeleteNumber, setMaxBatchDirDeleteNumber);
  ZELVAR_FIELD(uint64_t, maxBatchFileDeleteNumber, setMaxBatchFileDeleteNumber);
  ZELVAR_FIELD(uint64_t, maxBatchDirMoveNumber, setMaxBatchDirMoveNumber);
  ZELVAR_FIELD(uint64_t, maxBatchFileMoveNumber, setMaxBatchFileMoveNumber);
  ZELVAR_FIELD(uint64_t, maxBatchDirRestoreNumber, setMaxBatchDirRestoreNumber);
  ZELVAR_FIELD(uint64_t, maxBatchFileRestoreNumber, setMaxBatchFileRestoreNumber);
  ZELVAR_FIELD(uint64_t, maxBatchDirClearNumber, setMaxBatchDirClearNumber);
  ZELVAR_FIELD(uint64_t, maxBatchFileClearNumber, setMaxBatchFileClearNumber);

  ZELVAR_FIELD(int64_t, serverTime, setServerTime);

  // The splash picture and when it is shown.
  ZELVAR_FIELD(int64_t, startTime, setStartTime);
  ZELVAR_FIELD(int64_t, endTime, setEndTime);
  ZELVAR_FIELD(QString, imageUrl, setImageUrl);
  ZELVAR_FIELD(bool, flashClickEnable, setFlashClickEnable);
  ZELVAR_FIELD(QString, flashTargetUrl, setFlashTargetUrl);
  ZELVAR_FIELD(int64_t, flashDuration, setFlashDuration);

  ZELVAR_FIELD(QString, kxOfflineDetailUrl, setKxOfflineDetailUrl);
  ZELVAR_FIELD(QString, helpUrl, setHelpUrl);
  ZELVAR_FIELD(QString, appRecommendationUrl, setAppRecommendationUrl);
  ZELVAR_FIELD(QString, pwdForgetUrl, setPwdForgetUrl);
  ZELVAR_FIELD(QString, agreementUrl, setAgreementUrl);
  ZELVAR_FIELD(uint64_t, pluginSwitch, setPluginSwitch);
  ZELVAR_FIELD(bool, userConfigHasBeenUpdated, setUserConfigHasBeenUpdated);
  ZELVAR_FIELD(ZelvarUserConfigPtr, config, setConfig);

  // As a member of a shared album.
  ZELVAR_FIELD(QString, invite_nickname, setInvite_nickname);
  ZELVAR_FIELD(QDateTime, join_time, setJoin_time);
  ZELVAR_FIELD(int64_t, upload_file_count, setUpload_file_count);
};
