#pragma once

#include <QDateTime>

#include "app/services/local/ZVAssetInfo.h"
#include "sdk/cloud/model/ZelvarModel.h"

/// The numbers are stored.
enum class ZVBackupItemState : uint64_t { queued = 0, uploading = 1, backedUp = 2, failed = 3 };

class ZVBackupAssetItem;
using ZVBackupAssetItemPtr = std::shared_ptr<ZVBackupAssetItem>;
using ZVBackupAssetItemList = QList<ZVBackupAssetItemPtr>;

/// One asset in the automatic backup, and where it went in the cloud. Items are equal when they
/// hold the same record. Read from any thread; only the engine changes it.
class ZVBackupAssetItem final : public ZelvarModel {
  ZELVAR_MODEL(ZVBackupAssetItem, ZelvarModel);

  static ZVBackupAssetItemPtr assetItemWithInfo(const ZVAssetInfoPtr& asset);

  ZELVAR_FIELD_AS("self.assetInfo", ZVAssetInfoPtr, assetInfo, setAssetInfo);
  ZELVAR_FIELD_AS("self.state", ZVBackupItemState, state, setState);
  /// When the asset was taken, in seconds since 1970.
  ZELVAR_FIELD_AS("self.createTime", double, createTime, setCreateTime);
  ZELVAR_FIELD_AS("self.errorCode", int64_t, errorCode, setErrorCode);

  // Known once it is backed up.
  /// The cloud held the content already, so nothing was sent.
  ZELVAR_FIELD_AS("self.isBackedUpBefore", bool, isBackedUpBefore, setIsBackedUpBefore);
  ZELVAR_FIELD_AS("self.dirPath", QString, dirPath, setDirPath);
  ZELVAR_FIELD_AS("self.fileId", QString, fileId, setFileId);
  /// Of what was uploaded: for a compressed video, of the compressed file.
  ZELVAR_FIELD_AS("self.fileSize", uint64_t, fileSize, setFileSize);
  /// Until then the asset's.
  QString fileName() const;
  void setFileName(QString name) { write(fileName_, std::move(name)); }
  ZELVAR_KEY("self.fileName", fileName, setFileName);

  // Only carried in the archive.
  ZELVAR_FIELD_AS("self.thumbnail", QByteArray, thumbnail, setThumbnail);
  ZELVAR_FIELD_AS("self.retryCount", uint64_t, retryCount, setRetryCount);
  ZELVAR_FIELD_AS("self.createDate", QDateTime, createDate, setCreateDate);
  ZELVAR_FIELD_AS("self.unBackupState", uint64_t, unBackupState, setUnBackupState);
  ZELVAR_FIELD_AS("self.fileSha", QString, fileSha, setFileSha);

  QString description() const;
  bool isEqual(const platform::Model& other) const override;
  size_t hash() const override;

 private:
  QString fileName_;
};
