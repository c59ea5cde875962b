#pragma once

#include "app/shared/views/bars/ZVUploadCountButton.h"
#include "platform/ui/view/ImageView.h"

/// The filter screen's two buttons, on a bar that slides in and out at the bottom. Main thread.
class ZVPhotoCleanerToolBar final : public ui::ImageView {
 public:
  /// Starts out of sight.
  ZVPhotoCleanerToolBar();

  bool isShown() const { return show_; }
  void setShow(bool show);

  void layout() override;

  const std::shared_ptr<ZVUploadCountButton> deleteButton;
  const std::shared_ptr<ZVUploadCountButton> uploadButton;

 private:
  bool show_ = false;
};
