#pragma once

#include "sdk/cloud/model/ZelvarUser.h"

/// A comment on a file or a feed entry of a shared album. Any thread.
class ShareAlbumComment : public ZelvarModel {
  ZELVAR_MODEL(ShareAlbumComment, ZelvarModel);
  ZELVAR_FIELD(QString, commentID, setCommentID);
  ZELVAR_FIELD(QDateTime, createTime, setCreateTime);
  ZELVAR_FIELD(ZelvarUserPtr, createUser, setCreateUser);
  ZELVAR_FIELD(QString, content, setContent);
  ZELVAR_FIELD(QString, replyCommentID, setReplyCommentID);  // empty when it answers none
  ZELVAR_FIELD(ZelvarUserPtr, replyUser, setReplyUser);
  ZELVAR_FIELD(int64_t, itemHeight, setItemHeight);  // for screens
};
