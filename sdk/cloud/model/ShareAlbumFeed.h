#pragma once

#include "sdk/cloud/model/ZelvarDir.h"

/// An entry of a shared album's feed, such as a batch of uploads. Any thread.
class ShareAlbumFeed : public ZelvarModel {
  ZELVAR_MODEL(ShareAlbumFeed, ZelvarModel);
  ZELVAR_FIELD(QString, feedID, setFeedID);
  ZELVAR_FIELD(int64_t, feedType, setFeedType);
  ZELVAR_FIELD(QDateTime, createTime, setCreateTime);
  ZELVAR_FIELD(QString, feedDesc, setFeedDesc);
  ZELVAR_FIELD(ZelvarUserPtr, owner, setOwner);  // its author
  ZELVAR_FIELD(ZelvarDirPtr, dir, setDir);       // the album
  ZELVAR_FIELD(ZelvarFileList, fileList, setFileList);
  ZELVAR_FIELD(ZelvarUserList, likeList, setLikeList);
  ZELVAR_FIELD(ShareAlbumCommentList, commentList, setCommentList);
  ZELVAR_FIELD(int64_t, descHeight, setDescHeight);  // for screens
  ZELVAR_FIELD(int64_t, itemHeight, setItemHeight);  // for screens
};
