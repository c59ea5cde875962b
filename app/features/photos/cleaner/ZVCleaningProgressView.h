#pragma once

#include "app/features/photos/cleaner/ZVGaugeView.h"
#include "app/features/photos/cleaner/ZVMultGifImageView.h"

/// The gauge of the photo cleaner: inside a phone a photo shows up, is deleted and is ticked off.
/// Main thread.
class ZVCleaningProgressView final : public ZVGaugeView {
 public:
  explicit ZVCleaningProgressView(const QRectF& frame);

  /// Called when the disc begins to turn green.
  void setFinishedBlock(std::function<void()> finished) { finished_ = std::move(finished); }
  void setNonRepetitive(bool nonRepetitive) { gifView_->setNonRepetitive(nonRepetitive); }

 private:
  void progressAnimationWillFinished() override { setNonRepetitive(true); }
  void willFinishAnimattion() override;

  const std::shared_ptr<ZVMultGifImageView> gifView_;
  std::function<void()> finished_;
};
