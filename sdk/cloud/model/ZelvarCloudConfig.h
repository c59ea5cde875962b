#pragma once

#include "sdk/cloud/model/ZelvarModel.h"

/// The switches that the service sends to this client. Only the SDK sets them. Any thread.
class ZelvarCloudConfig : public ZelvarModel {
  ZELVAR_MODEL(ZelvarCloudConfig, ZelvarModel);
  // Where sharing is offered.
  ZELVAR_FIELD(bool, zvShareToKXFlag, setZvShareToKXFlag);
  ZELVAR_FIELD(bool, zvShareToGXFlag, setZvShareToGXFlag);
  ZELVAR_FIELD(bool, zvShareToGXFriendFlag, setZvShareToGXFriendFlag);
  ZELVAR_FIELD(bool, zvShareToTovraFlag, setZvShareToTovraFlag);
  ZELVAR_FIELD(bool, zvShareToOtherFlag, setZvShareToOtherFlag);

  ZELVAR_FIELD(bool, zvAppStoreGradeOpen,
               setZvAppStoreGradeOpen);  // the user may be asked to rate the app
  ZELVAR_FIELD(bool, hide_activity, setHide_activity);
  ZELVAR_FIELD(int64_t, previewMinFileSize, setPreviewMinFileSize);
  ZELVAR_FIELD(QVariantMap, keyValueInfo, setKeyValueInfo);  // further switches, as texts

  /// On unless keyValueInfo turns it off.
  bool odDownload_enable() const;
};
