#pragma once

#include "sdk/link/core/QelSegmentSizes.h"

class QelContext;

/// Chooses how large TCP segments may be on Wi-Fi: some access points swallow large ones, so each
/// time-out of a business request makes them smaller. On the SDK task.
class QelMMSManager final : public QelSegmentSizes {
 public:
  explicit QelMMSManager(QelContext* context) : context_(context) {}

  void success() override;
  void fail() override;
  void reset() override;
  bool isEnvReady() const override;
  int getMMS() const override;

 private:
  QelContext* const context_;
  int step_ = 0;
  bool successReported_ = false;
};
