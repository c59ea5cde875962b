#pragma once

#include "platform/ui/lists/CollectionCell.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

/// An item of the add sheet: an icon with a badge, over its caption. Main thread.
class ZVUploadActionCell final : public ui::CollectionCell {
 public:
  ZVUploadActionCell();

  const std::shared_ptr<ui::ImageView>& imageView() const { return imageView_; }
  const std::shared_ptr<ui::Label>& textLabel() const { return textLabel_; }
  /// 0 hides the badge.
  void setNItemNumber(size_t number);

  void layout() override;

 private:
  void lookChanged(bool) override { imageView_->setAlpha(isHighlighted() ? 0.5 : 1); }

  const std::shared_ptr<ui::ImageView> imageView_;
  const std::shared_ptr<ui::Label> textLabel_;
  const std::shared_ptr<ui::Label> badge_;
};
