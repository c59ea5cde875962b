#pragma once

#include <QSizeF>
#include <QString>

/// How one download went.
struct TZNewUploadReportModel {
  int64_t uin = 0;
  /// 0 after a success.
  int64_t errCode = 0;
  QString serverIp;
  int64_t size = 0;
  QString url;
  QString fileId;
  QString name;
  QString sha;
  QString path;
  int64_t milliseconds = 0;
  QSizeF thumbSize;
};

/// Reports the quality of downloads to the deployment's collector. Any thread.
class UMLogger {
 public:
  /// Nothing is sent for nobody. A picture also counts for ZVBackupSizeManager.
  static void reportlogV2(const TZNewUploadReportModel& download);
  /// 1 document, 2 picture, 3 sound, 4 video, 5 anything else.
  static int transFileExt2Type(const QString& extension);
};
