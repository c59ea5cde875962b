#pragma once

#include "app/shared/screens/cells/ZVBaseListCollectionViewCell.h"

/// The row of a folder: its icon and its name alone. Main thread.
class ZVDirListCell final : public ZVBaseListCollectionViewCell {
 public:
  void reloadThumbImageView() override {
    imageView()->setImage(ui::Image::named("ico_folder_small"));
  }
};
