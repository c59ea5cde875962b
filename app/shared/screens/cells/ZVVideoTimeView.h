#pragma once

#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

/// The dark strip at the bottom of a video's thumbnail, with its length. Main thread.
class ZVVideoTimeView final : public ui::ImageView {
 public:
  explicit ZVVideoTimeView(const QRectF& frame = {});

  const std::shared_ptr<ui::Label>& textLabel() const { return textLabel_; }
  void setLeftSpace(double space) { relayout(leftSpace_, space); }

  void layout() override;

 private:
  const std::shared_ptr<ui::Label> textLabel_;
  double leftSpace_ = 8;
};
