#pragma once

#include "app/services/notices/ZVAdvenoModel.h"

/// One splash campaign: its picture, its link and when it may show. One thread at a time.
class ZVSplashPolicyModel final : public ZVAdvenoModel {
 public:
  static constexpr int kBoard = 2428;

  /// Seconds since 1970, both included.
  int64_t startTime = 0;
  int64_t endTime = 0;
  int64_t showDurationInMs = 0;
  QString serverUrl;  // of the picture
  QString targetUrl;
  int32_t iShowCount = 0;
  int32_t iClickCount = 0;

  void setExtdata(const QVariantMap& extdata) override;

  const QString& infoId() const { return adInfo; }
  double showDuration() const { return static_cast<double>(showDurationInMs) / 1000; }
  /// Where the picture is downloaded to; the same for the same address in every run.
  QString localPath() const;

  static const platform::RecordTable& fields();
  const platform::RecordTable& recordTable() const override { return fields(); }
};

using ZVSplashScreenInfo = ZVSplashPolicyModel;
