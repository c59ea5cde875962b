#pragma once

#include "app/services/tasks/records/ZVTaskInfo.h"

/// The download of a cloud file; a file has at most one. Threads as for ZVTaskInfo.
class ZVDownloadTaskInfo : public ZVTaskInfo {
  ZELVAR_MODEL(ZVDownloadTaskInfo, ZVTaskInfo);
  /// The bits of downloadFlag(). A download with priority is queued first, and starts beside one
  /// that runs.
  enum Flag : int32_t { saveToAlbum = 1, allowCellular = 2, priority = 4 };

  ZVDownloadTaskInfo() = default;
  explicit ZVDownloadTaskInfo(ZelvarFilePtr file, int32_t flags = 0);

  ZELVAR_FIELD(int32_t, downloadFlag, setDownloadFlag);
  bool hasFlag(Flag flag) const { return (downloadFlag() & flag) != 0; }
  /// For the cloud SDK's check; 0 is the file itself. Not stored.
  int64_t downloadType() const { return read(downloadType_); }
  void setDownloadType(int64_t type) { write(downloadType_, type); }

  QString fileName() const override;
  bool forceTransfer() const override { return hasFlag(allowCellular); }
  void setForceTransfer(bool force) override;
  QString showInfo() const override;
  QString iconName() const override { return QStringLiteral("download.png"); }
  ZVTaskInfoPtr copy() const override;

 private:
  int64_t downloadType_ = 0;
};

using ZVDownloadTaskInfoPtr = std::shared_ptr<ZVDownloadTaskInfo>;
