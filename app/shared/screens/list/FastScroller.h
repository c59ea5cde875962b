#pragma once

#include "app/shared/views/controls/ZVSlider.h"
#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/ui/lists/CollectionView.h"

/// Couples a list with the handle at its right edge: each follows the other. Main thread.
class FastScroller final : public ui::Object {
 public:
  /// Tells the section beside the handle, at most ten times a second.
  using SectionChanged = std::function<void(int section)>;

  /// Adds the handle to the list's parent. Without `sectionChanged` it has no text.
  FastScroller(std::shared_ptr<ui::CollectionView> list, const QMarginsF& barInsets,
               SectionChanged sectionChanged);

  const std::shared_ptr<ZVSlider>& slider() const { return slider_; }

  // The list's delegate calls these.
  void listWillBeginDragging();
  void listDidScroll();
  void listDidEndScroll();

 private:
  double scrollRange() const;
  void indicatorSliderDidValueChanged();
  void indicatorSliderDidChangeText();
  void indicatorSliderDidReloadText();

  const std::shared_ptr<ui::CollectionView> list_;
  const double topInset_;
  const SectionChanged sectionChanged_;
  std::shared_ptr<ZVSlider> slider_;
  platform::DelayedCalls calls_;
};
