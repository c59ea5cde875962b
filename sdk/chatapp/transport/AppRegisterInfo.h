#pragma once

#include "platform/foundation/records/Record.h"

/// What the chat app keeps about a registered app. Can be archived; one thread at a time.
/// The app does not use it yet.
class AppRegisterInfo : public platform::Record {
 public:
  bool appAddedByUser = false;
  QString appID;
  QString appIdentifier;
  QString appName;
  QString appName4ZhTw;
  QString appName4EnUs;
  QString appDescription;
  QString appDescription4EnUs;
  QString appDescription4ZhTw;
  QString appInstallUrl;
  bool needUpdateInfo = false;
  bool needUpdateIcon = false;
  bool needUpdateWatermark = false;
  uint64_t appInfoVer = 0;
  QString appIconUrl;
  QString appWatermarkUrl;
  uint32_t lastUpdateInfoTime = 0;
  uint32_t lastUpdateWatermarkTime = 0;
  uint32_t lastUpdateIconTime = 0;
  QString appTypeList;
  QString appDevInfo;
  uint32_t appInfoFlag = 0;
  uint32_t appUpdateVersion = 0;
  bool appCanShowNew = false;
  bool isNewApp = false;
  QString appDownloadUrl;
  QString appDownloadUrlMD5;
  uint32_t nextUpdateInfoTime = 0;
  /// Not archived.
  uint32_t rankWeight = 0;

  QString summary() const { return QString("{ name:%1 appid:%2}").arg(appName, appID); }

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};

/// A user's settings for one registered app.
class AppSettingItem : public platform::Record {
 public:
  QString appID;
  QString openID;
  uint32_t flag = 0;
  bool appAddedByUser = false;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};
