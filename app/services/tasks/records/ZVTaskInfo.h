#pragma once

#include <QVariantMap>
#include <array>
#include <optional>
#include <vector>

#include "sdk/cloud/model/ZelvarFile.h"

/// The numbers are stored.
enum class ZVTaskStatus : uint64_t {
  waiting = 0,
  running = 1,
  paused = 2,
  failed = 3,
  finished = 4,
  succeeded = 5,  // confirmed by the service, about to be finished
  preparing = 6,  // the video is being compressed
};

class ZVTaskInfo;
using ZVTaskInfoPtr = std::shared_ptr<ZVTaskInfo>;
using ZVTaskInfoList = std::vector<ZVTaskInfoPtr>;

/// One transfer that outlives the run of the app; as it stands, the saving of a note. Records are
/// equal when their task ids are. Read from any thread; once queued, changed by the manager only.
///
/// kCloudTaskStatusChangedNotification and kCloudTaskProgressChangedNotification carry a copy:
/// `notification.object.as<ZVTaskInfo>()`, whatever the record's class.
class ZVTaskInfo : public ZelvarModel {
  ZELVAR_MODEL(ZVTaskInfo, ZelvarModel);

  /// The id of the file.
  virtual QString taskId() const;
  virtual QString fileName() const { return read(fileName_); }
  void setFileName(QString name) { write(fileName_, std::move(name)); }
  /// The source of a download, the result of an upload.
  ZelvarFilePtr file() const { return read(file_); }
  void setFile(ZelvarFilePtr file) { write(file_, std::move(file)); }
  /// The user allows a cellular network.
  virtual bool forceTransfer() const { return storedForce(); }
  virtual void setForceTransfer(bool force) { setStoredForce(force); }

  ZELVAR_FIELD(ZVTaskStatus, status, onlySetStatus);
  /// Posts a change. Finishing stamps successTime, starting resets the speed.
  void setStatus(ZVTaskStatus status);
  /// Running or preparing.
  bool isActive() const;
  ZELVAR_FIELD(int64_t, errorCode, setErrorCode);
  ZELVAR_FIELD(double, task_ctime, setTask_ctime);  // when it was queued, in seconds since 2001
  QDateTime successTime() const;
  /// Since 1970, 0 for none: the key to sort by.
  int64_t successTimeMs() const { return read(successTimeMs_).value_or(0); }
  void setSuccessTimeMs(int64_t ms) { write(successTimeMs_, std::optional(ms)); }
  ZELVAR_FIELD(QVariantMap, userInfo, setUserInfo);

  ZELVAR_FIELD(uint64_t, fileOffset, setFileOffset);
  ZELVAR_FIELD(uint64_t, fileSize, setFileSize);
  uint64_t size() const { return fileSize(); }
  /// Not a finite number while the size is 0.
  virtual double progress() const;
  /// Measures the speed itself and posts at most once a second.
  void setProgressOffset(uint64_t offset, uint64_t total);
  /// Posts each change.
  void setProgressOffset(uint64_t offset, uint64_t total, double speed, double exSpeed);
  void postProgress() const;

  // In bytes a second; 0 once nothing has moved for some seconds.
  double speed() const;
  void setSpeed(double speed);
  /// The mean of the last five samples.
  double weightSpeed() const;
  double exSpeed() const { return read(speeds_).extra; }
  void setExSpeed(double speed);

  // What the transfer list shows.
  virtual QString showInfo() const { return QStringLiteral(""); }
  virtual QString exSpeedInfo() const { return QStringLiteral(""); }
  virtual QString iconName() const { return QStringLiteral("upload.png"); }

  /// Shares the file with this record.
  virtual ZVTaskInfoPtr copy() const;
  QString description() const;
  bool isEqual(const platform::Model& other) const override;
  size_t hash() const override;

 protected:
  QString waitingInfo() const;
  /// The text of the error code; without one, that the verb has failed.
  QString failureInfo(const QString& verb) const;
  virtual void setTaskId(QString) {}

 private:
  struct Speeds {
    double last = 0;
    double extra = 0;
    std::array<double, 5> speedWeight{};
    uint64_t currentSpeedCount = 0;
    int64_t measuredMs = 0;

    bool isOutdated() const;
  };

  /// Without links, cookies and keys: each run asks for its own.
  ZelvarFilePtr storedFile() const;
  void setStoredSpeed(double speed) { write(speeds_.last, speed); }

  ZELVAR_KEY("_file", storedFile, setFile);
  ZELVAR_KEY("_speed", speed, setStoredSpeed);
  ZELVAR_KEY("_successTime", successTimeMs, setSuccessTimeMs);
  ZELVAR_KEY("_fileName", fileName, setFileName);
  ZELVAR_KEY("_taskId", taskId, setTaskId);
  ZELVAR_FIELD_AS("_forceTransfer", int64_t, storedForce, setStoredForce);

 private:
  ZelvarFilePtr file_;
  QString fileName_;
  std::optional<int64_t> successTimeMs_;
  Speeds speeds_;
  // The window in which the speed is being measured; only the manager's queue knows it.
  std::optional<int64_t> lastProgressTime_;
  uint64_t blockSize_ = 0;
};
