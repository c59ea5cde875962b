#pragma once

#include "sdk/cloud/model/ZelvarModel.h"

/// The user's own settings, which the service keeps. Any thread.
class ZelvarUserConfig : public ZelvarModel {
  ZELVAR_MODEL(ZelvarUserConfig, ZelvarModel);
  ZELVAR_FIELD(bool, syncEnable, setSyncEnable);
  ZELVAR_FIELD(int64_t, maxUploadFlowSizePreDay, setMaxUploadFlowSizePreDay);  // bytes
  ZELVAR_FIELD(int64_t, uploadedFlowSizeToday, setUploadedFlowSizeToday);      // bytes
};
