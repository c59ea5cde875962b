#pragma once

#include "sdk/cloud/model/ShareAlbumFeed.h"

/// Tells that a member of a shared album has commented, liked, joined or uploaded. Any thread.
class ShareAlbumMessage : public ZelvarModel {
  ZELVAR_MODEL(ShareAlbumMessage, ZelvarModel);
  ZELVAR_FIELD(QString, messageID, setMessageID);
  ZELVAR_FIELD(int64_t, messageType, setMessageType);
  ZELVAR_FIELD(QDateTime, createTime, setCreateTime);
  ZELVAR_FIELD(ZelvarUserPtr, user, setUser);
  ZELVAR_FIELD(ShareAlbumCommentPtr, comment, setComment);
  ZELVAR_FIELD(ShareAlbumFeedPtr, feed, setFeed);
  ZELVAR_FIELD(ZelvarFilePtr, file, setFile);
  ZELVAR_FIELD(ZelvarDirPtr, dir, setDir);
};
