#pragma once

#include "sdk/cloud/model/ZelvarModel.h"

/// The response to the check for a newer version. Any thread.
class ZelvarUpdateInfo : public ZelvarModel {
  ZELVAR_MODEL(ZelvarUpdateInfo, ZelvarModel);
  ZELVAR_FIELD(uint64_t, latestVersion, setLatestVersion);
  ZELVAR_FIELD(QString, versionName, setVersionName);
  ZELVAR_FIELD(int32_t, updateType, setUpdateType);
  ZELVAR_FIELD(QString, versionDesc, setVersionDesc);
  ZELVAR_FIELD(bool, showDialog, setShowDialog);
  ZELVAR_FIELD(QString, downloadUrl, setDownloadUrl);
};
