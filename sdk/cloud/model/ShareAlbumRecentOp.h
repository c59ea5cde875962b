#pragma once

#include "sdk/cloud/model/ZelvarModel.h"

/// The latest operation on a shared album. Any thread.
class ShareAlbumRecentOp : public ZelvarModel {
  ZELVAR_MODEL(ShareAlbumRecentOp, ZelvarModel);
  ZELVAR_FIELD(uint64_t, uin, setUin);
  ZELVAR_FIELD(QString, nickname, setNickname);
  ZELVAR_FIELD(uint64_t, time, setTime);  // milliseconds since 1970
  ZELVAR_FIELD(QString, desc, setDesc);
  ZELVAR_FIELD(QString, feedDesc, setFeedDesc);
};
