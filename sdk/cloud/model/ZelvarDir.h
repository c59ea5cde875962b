#pragma once

#include "sdk/cloud/model/ShareAlbumRecentOp.h"
#include "sdk/cloud/model/ZelvarFile.h"

/// A directory, or a shared album. Two are equal when they have the same key. Any thread.
class ZelvarDir : public ZelvarItem {
  ZELVAR_MODEL(ZelvarDir, ZelvarItem);
  ZELVAR_FIELD(QByteArray, dirkey, setDirkey);
  ZELVAR_FIELD(QString, icon, setIcon);
  ZELVAR_FIELD(ZelvarFilePtr, coverFile, setCoverFile);
  ZELVAR_FIELD(int64_t, type, setType);  // 1, or 2 when the service says so
  ZELVAR_FIELD(ZelvarDirList, dirList, setDirList);
  ZELVAR_FIELD(ZelvarFileList, fileList, setFileList);
  ZELVAR_FIELD(ZelvarUserList, userList, setUserList);  // the members of a shared album
  ZELVAR_FIELD(ZelvarUserPtr, owner, setOwner);

  // As a shared album.
  ZELVAR_FIELD(ZelvarUserPtr, createUser, setCreateUser);
  ZELVAR_FIELD(QString, dir_desc, setDir_desc);
  ZELVAR_FIELD(QString, feed_desc, setFeed_desc);  // of the latest feed entry
  ZELVAR_FIELD(ZelvarUserPtr, feed_user, setFeed_user);
  ZELVAR_FIELD(int64_t, user_count, setUser_count);
  ZELVAR_FIELD(int64_t, file_count, setFile_count);
  ZELVAR_FIELD(int64_t, albumType, setAlbumType);
  ZELVAR_FIELD(bool, hasRedDot, setHasRedDot);
  ZELVAR_FIELD(ShareAlbumRecentOpPtr, recentOp, setRecentOp);

  bool isEqual(const platform::Model& other) const override;
  size_t hash() const override;
};

/// A directory in the recycle bin.
class ZelvarRecycleDir : public ZelvarDir {
  ZELVAR_MODEL(ZelvarRecycleDir, ZelvarDir);
  ZELVAR_FIELD(uint64_t, dtimeInMs, setDtimeInMs);  // when it was deleted
  ZELVAR_FIELD(uint64_t, ttlInMs, setTtlInMs);      // when it goes for good
};
