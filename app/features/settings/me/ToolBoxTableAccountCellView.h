#pragma once

#include "platform/ui/controls/Control.h"

class LinearProgressView;
class TZImageView;
namespace ui {
class ImageView;
class Label;
}  // namespace ui

/// The head of the Me tab: who is signed in, and how full the cloud is. Main thread.
class ToolBoxTableAccountCellView final : public ui::Control {
 public:
  ToolBoxTableAccountCellView();

  /// From the record of the current user.
  void setUpAccountInfoView();
  /// The filled part of the bar; whatever is used can be seen.
  static double storageProgress(uint64_t used, uint64_t total);

  void layout() override;
  void paint(QPainter& painter, const QRectF& rect) override;

 private:
  void stateChanged() override;
  void showAvatar(const QString& logo);

  const std::shared_ptr<TZImageView> avatarImageView_;
  const std::shared_ptr<ui::Label> userNameLabel_;
  const std::shared_ptr<ui::ImageView> loginTypeImageView_;
  const std::shared_ptr<ui::Label> userId_;
  const std::shared_ptr<ui::Label> alreadyUseLabel_;
  const std::shared_ptr<LinearProgressView> capacityProgress_;
};
