#pragma once

#include "sdk/cloud/model/ZelvarModel.h"

/// One item of a clipboard message. Any thread.
class ZelvarClipBoardItem : public ZelvarModel {
  ZELVAR_MODEL(ZelvarClipBoardItem, ZelvarModel);
  ZELVAR_FIELD(int32_t, type, setType);  // 1 is text
  ZELVAR_FIELD(QString, content, setContent);
};

/// What one of the user's devices has put on the shared clipboard. Any thread.
class ZelvarClipBoardMsg : public ZelvarModel {
  ZELVAR_MODEL(ZelvarClipBoardMsg, ZelvarModel);
  ZELVAR_FIELD(QString, deviceID, setDeviceID);
  ZELVAR_FIELD(ZelvarClipBoardItemList, items, setItems);
  ZELVAR_FIELD(int64_t, ctime, setCtime);  // milliseconds since 1970
  ZELVAR_FIELD(QString, desc, setDesc);
};
