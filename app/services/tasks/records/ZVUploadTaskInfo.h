#pragma once

#include "app/services/local/ZVAssetInfo.h"
#include "app/services/tasks/records/ZVTaskInfo.h"
#include "sdk/cloud/model/ZelvarDir.h"

// The numbers are stored.
enum class ZVUploadChannel : int64_t { directory = 0, backup = 1, shareAlbum = 2 };
enum class ZVUploadQuality : int64_t { original = 0, compressed = 1 };
enum class ZVCompressStatus : uint64_t { none = 0, needed = 1, ready = 2 };

class ZVUploadTaskInfo;
using ZVUploadTaskInfoPtr = std::shared_ptr<ZVUploadTaskInfo>;

/// The upload of an asset of the photo library or of a local file. Threads as for ZVTaskInfo.
class ZVUploadTaskInfo : public ZVTaskInfo {
  ZELVAR_MODEL(ZVUploadTaskInfo, ZVTaskInfo);

  /// For the automatic backup; channel, quality and destination are the caller's to set. Null for
  /// null. Hashes an asset that has no digest yet, so never on main.
  static ZVUploadTaskInfoPtr uploadTaskInfoWithAssetInfo(const ZVAssetInfoPtr& asset);

  /// A UUID, made when first asked for.
  QString taskId() const override;
  void setTaskId(QString id) override { write(taskId_, std::move(id)); }
  /// The given name, else the asset's.
  QString fileName() const override;
  /// The source as the upload engine names it.
  QString fileId() const;
  /// The file to send: the given one, else the asset's original.
  platform::Url url() const;
  void setUrl(platform::Url url) { write(url_, std::move(url)); }
  ZELVAR_KEY("_url", url, setUrl);
  /// Read back from a database, its type is unknown until its phasset() has been asked for.
  ZELVAR_FIELD(ZVAssetInfoPtr, assetInfo, setAssetInfo);
  ZELVAR_FIELD(QString, assetId, setAssetId);

  ZELVAR_FIELD(ZVUploadQuality, uploadQuality, setUploadQuality);
  ZELVAR_FIELD(ZVCompressStatus, compressStatus, setCompressStatus);
  ZELVAR_FIELD(double, compressProgress, setCompressProgress);
  ZELVAR_FIELD(QByteArray, originalFileSHA, setOriginalFileSHA);
  ZELVAR_FIELD(uint64_t, originalFileSize, setOriginalFileSize);

  ZELVAR_FIELD(ZVUploadChannel, uploadChannel, setUploadChannel);
  ZELVAR_FIELD(QByteArray, dirKey, setDirKey);    // where a local file goes
  ZELVAR_FIELD(QByteArray, pdirKey, setPdirKey);  // where an asset goes
  ZELVAR_FIELD(QString, dirPath, setDirPath);     // as shown

  /// Where it goes, whatever it is.
  QByteArray folderKey() const { return assetId().isEmpty() ? dirKey() : pdirKey(); }
  /// It has failed, and does until it gets another folder.
  bool lacksFolder() const;

  // In a batch for a shared album.
  ZELVAR_FIELD(QString, batchID, setBatchID);
  ZELVAR_FIELD(uint64_t, index, setIndex);  // from 1
  ZELVAR_FIELD(uint64_t, total, setTotal);
  ZELVAR_FIELD(ZelvarDirPtr, rootDir, setRootDir);

  /// The status line also shows sizes. Neither stored nor copied.
  bool isShowTextProgress() const { return read(isShowTextProgress_); }
  void setIsShowTextProgress(bool show) { write(isShowTextProgress_, show); }

  /// While preparing, that of the compression.
  double progress() const override;
  QString showInfo() const override;
  QString exSpeedInfo() const override;

 private:
  mutable QString taskId_;
  mutable platform::Url url_;
  bool isShowTextProgress_ = false;
};
