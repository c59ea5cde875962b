#pragma once

#include "sdk/link/facade/NewQelSdkHelper.h"

/// The entry for statistics records that must not be sampled away. Any thread.
/// The app does not use it yet.
class NewQelDataReport {
 public:
  static void setCommonData(const QVariantMap& common) {
    NewQelSdkHelper::sharedInstance()->setCommonReportInfo(common);
  }
  static void reportData(const QelReport& report) {
    NewQelSdkHelper::sharedInstance()->reportDataAll(report);
  }
};
