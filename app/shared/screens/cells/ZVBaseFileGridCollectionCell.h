#pragma once

#include "app/shared/screens/cells/ZVCollectionViewCell.h"

/// A file in a grid: its thumbnail with the name below. Main thread.
class ZVBaseFileGridCollectionCell : public ZVCollectionViewCell {
 public:
  ZVBaseFileGridCollectionCell();

  const std::shared_ptr<TZImageView>& smallIconImageView() const { return smallIconImageView_; }
  const std::shared_ptr<ui::Label>& textLabel() const { return textLabel_; }
  const std::shared_ptr<ui::ImageView>& maskImageView() const { return maskImageView_; }
  /// The room below the thumbnail.
  void setBottomMargin(double margin) { relayout(bottomMargin_, margin); }

  void setCurrentCellItem(const ListItem& item) override;
  void reloadThumbImageView() override;
  void layout() override;

 protected:
  void styleCheckedButton(ui::Button& button) override;
  void styleTimeView(ZVVideoTimeView& view) override;
  QRectF imageViewFrame() const override;
  double timeViewHeight() const override { return 24; }

 private:
  const std::shared_ptr<TZImageView> smallIconImageView_;
  const std::shared_ptr<ui::Label> textLabel_;
  const std::shared_ptr<ui::ImageView> maskImageView_;
  double bottomMargin_ = 18;
};
