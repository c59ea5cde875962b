#pragma once

#include "platform/ui/controls/SegmentedControl.h"
#include "platform/ui/lists/CollectionCell.h"

/// A list header with a segmented control in its middle, the first segment chosen. Main thread.
class FilterStrip final : public ui::CollectionCell {
 public:
  static constexpr double kHeight = 44;

  FilterStrip(const QStringList& titles, double segmentWidth,
              std::function<void(int index)> changed);

  void layout() override;

 private:
  const std::shared_ptr<ui::SegmentedControl> segmentedControl_;
};
