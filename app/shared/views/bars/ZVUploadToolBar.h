#pragma once

#include "app/shared/views/bars/PathRow.h"

/// The bottom bar of the upload pickers: the destination folder and the upload button. Its owner
/// sets the folder's title and the actions. Main thread.
class ZVUploadToolBar final : public ui::ImageView {
 public:
  explicit ZVUploadToolBar(const QRectF& frame);

  const std::shared_ptr<ui::Button>& leftButton() const { return row_.leftButton; }
  const ui::ViewPtr& pathBgView() const { return row_.pathBgView; }
  const std::shared_ptr<ui::ImageView>& arrowView() const { return row_.arrowView; }
  const std::shared_ptr<ZVUploadCountButton>& beginUploadButton() const {
    return row_.actionButton;
  }

  /// False at first, although a new bar is visible.
  bool show() const { return show_; }
  /// Slides it in from below, or out.
  void setShow(bool show);

 private:
  ui::View& framed(const QRectF& frame);

  const PathRow row_;
  bool show_ = false;
};
