#pragma once

#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

/// The blue head of the cleaner, which tells how much space the selection frees. Main thread.
class ZVPhotoPickerHeaderView final : public ui::View {
 public:
  static constexpr double kHeight = 140;

  ZVPhotoPickerHeaderView();
  /// An empty text hides the line.
  void setSizeString(const QString& size);

  void layout() override;

 private:
  const std::shared_ptr<ui::ImageView> logoView_;
  const std::shared_ptr<ui::Label> mainLabel_;
  const std::shared_ptr<ui::Label> subLabel_;
};
