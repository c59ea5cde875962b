#pragma once

#include "app/services/backup/cleaner/ZVPreFilterStorage.h"
#include "platform/ui/view/ImageView.h"

class ZVPhotoPickerSectionCell;

/// The switch between the groups of the filter screen: title and count of each, and a line under
/// the one that is shown. Main thread.
class ZVPhotoPickerSectionBar final : public ui::ImageView {
 public:
  static constexpr double kHeight = 44;

  explicit ZVPhotoPickerSectionBar(const std::function<void(size_t index)>& didPressedCellAtIndex);
  void reloadData(const ZVPreFilterStorage& storage);

  void layout() override;

 private:
  void updateSlider();

  std::vector<std::shared_ptr<ZVPhotoPickerSectionCell>> items_;
  const ui::ViewPtr slider_;
  size_t selectedIndex_ = 0;
};
