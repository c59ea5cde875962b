#pragma once

#include "sdk/cloud/model/ShareAlbumComment.h"
#include "sdk/cloud/model/SparseFields.h"
#include "sdk/cloud/model/ZelvarEXIF.h"
#include "sdk/cloud/model/ZelvarGPS.h"
#include "sdk/cloud/model/ZelvarItem.h"
#include "sdk/cloud/model/ZelvarMusicInfo.h"

/// A field that most files leave unset, and that takes no room then.
#define ZELVAR_RARE_FIELD(Type, getter, setter) \
 public:                                        \
  Type getter() const {                         \
    return readRare<Type>(#getter);             \
  }                                             \
  void setter(Type value) {                     \
    writeRare(#getter, std::move(value));       \
  }                                             \
  ZELVAR_KEY("_" #getter, getter, setter)

/// A file of the cloud. Two files are equal when they have the same id; so take a file out of sets
/// and selections before it gets its id. Any thread.
class ZelvarFile : public ZelvarItem {
  ZELVAR_MODEL(ZelvarFile, ZelvarItem);
  /// The values of type(); 0 when the service named none.
  enum Category { document = 1, picture = 2, audio = 3, video = 4, other = 5, note = 6 };

  ZELVAR_FIELD(QString, fid, setFid);
  ZELVAR_FIELD(uint64_t, size, setSize);
  ZELVAR_FIELD(QByteArray, sha, setSha);
  ZELVAR_FIELD(QByteArray, md5, setMd5);
  ZELVAR_FIELD(uint64_t, ttime, setTtime);  // when it was taken
  ZELVAR_RARE_FIELD(uint64_t, starTime, setStarTime);
  ZELVAR_FIELD(ZelvarGPSPtr, gps, setGps);
  ZELVAR_FIELD(int64_t, type, setType);
  ZELVAR_FIELD(uint64_t, duration, setDuration);  // milliseconds
  ZELVAR_FIELD(uint64_t, width, setWidth);
  ZELVAR_FIELD(uint64_t, height, setHeight);
  ZELVAR_FIELD(bool, isStared, setIsStared);
  ZELVAR_RARE_FIELD(double, zoomMultiples, setZoomMultiples);  // for screens

  // Filled by the check before an upload.
  ZELVAR_FIELD(bool, file_exist, setFile_exist);  // the service holds the content already
  ZELVAR_RARE_FIELD(QByteArray, check_key, setCheck_key);
  ZELVAR_RARE_FIELD(QString, server_name, setServer_name);
  ZELVAR_RARE_FIELD(QString, server_ip, setServer_ip);
  ZELVAR_RARE_FIELD(int64_t, server_port, setServer_port);
  ZELVAR_RARE_FIELD(int64_t, channel_count, setChannel_count);

  ZELVAR_FIELD(QString, thumbUrl, setThumbUrl);  // without a size

  // Filled by the check before a download.
  ZELVAR_RARE_FIELD(QString, videoUrl, setVideoUrl);
  ZELVAR_RARE_FIELD(QString, downloadUrl, setDownloadUrl);
  ZELVAR_RARE_FIELD(QString, downloadHost, setDownloadHost);
  ZELVAR_RARE_FIELD(QString, cookieName, setCookieName);
  ZELVAR_RARE_FIELD(QString, cookieValue, setCookieValue);

  // The app's own.
  ZELVAR_RARE_FIELD(QString, assetsUrl, setAssetsUrl);
  ZELVAR_RARE_FIELD(QString, filePath, setFilePath);
  ZELVAR_RARE_FIELD(QVariant, userInfo, setUserInfo);

  // In a shared album.
  ZELVAR_RARE_FIELD(int64_t, likeCount, setLikeCount);
  ZELVAR_RARE_FIELD(int64_t, commentCount, setCommentCount);
  ZELVAR_RARE_FIELD(ZelvarUserList, likeList, setLikeList);
  ZELVAR_RARE_FIELD(ShareAlbumCommentList, commentList, setCommentList);
  ZELVAR_FIELD(bool, isShare, setIsShare);
  ZELVAR_RARE_FIELD(uint64_t, shareCreaterUin, setShareCreaterUin);
  ZELVAR_RARE_FIELD(QByteArray, shareRootDirKey, setShareRootDirKey);
  ZELVAR_RARE_FIELD(QString, shareRootDirName, setShareRootDirName);
  /// Number and name only. Files that name no uploader share one object.
  ZELVAR_FIELD(std::shared_ptr<const ZelvarUser>, uploader, setUploader);

  ZELVAR_FIELD(QString, feedID, setFeedID);
  ZELVAR_RARE_FIELD(int64_t, itemHeight, setItemHeight);  // for screens
  ZELVAR_FIELD(uint64_t, origSize, setOrigSize);          // before it was compressed for the upload
  ZELVAR_RARE_FIELD(QByteArray, origSHA, setOrigSHA);
  ZELVAR_FIELD(uint64_t, currentSize, setCurrentSize);  // what the service holds so far
  ZELVAR_RARE_FIELD(QString, backupPath, setBackupPath);
  ZELVAR_RARE_FIELD(ZelvarEXIFPtr, exif, setExif);
  ZELVAR_RARE_FIELD(ZelvarMusicInfoPtr, musicInfo, setMusicInfo);

  bool isEqual(const platform::Model& model) const override;
  size_t hash() const override;

 private:
  template <class Value>
  Value readRare(std::string_view name) const {
    const std::lock_guard lock(lock_);
    return rare_.get<Value>(name);
  }
  void writeRare(std::string_view name, std::any value);

  cloud::SparseFields rare_;
};

/// A file in the recycle bin.
class ZelvarRecycleFile : public ZelvarFile {
  ZELVAR_MODEL(ZelvarRecycleFile, ZelvarFile);
  ZELVAR_FIELD(uint64_t, dtimeInMs, setDtimeInMs);  // when it was deleted
  ZELVAR_FIELD(uint64_t, ttlInMs, setTtlInMs);      // when it goes for good
};

#undef ZELVAR_RARE_FIELD
