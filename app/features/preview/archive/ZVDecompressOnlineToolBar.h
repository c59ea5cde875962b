#pragma once

#include "app/shared/views/bars/PathRow.h"
#include "platform/ui/view/Label.h"

/// The bottom bar of an archive's preview, with one of three faces: the folder to extract into, the
/// progress, or a button that leads to the result. Main thread.
class ZVDecompressOnlineToolBar final : public ui::View {
 public:
  explicit ZVDecompressOnlineToolBar(const QRectF& frame);

  void showDecompreesView() { showFace(decompressView_); }
  void showProgressView() { showFace(progressView_); }
  void showResultView() { showFace(resultView_); }
  /// From 0 to 1.
  void setDecompressProgress(double value);
  void setDecompressButtonEnable() { enableButtons(true); }
  void setDecompressButtonDisable() { enableButtons(false); }

  const std::shared_ptr<ui::Button>& leftButton() const { return row_.leftButton; }
  const std::shared_ptr<ZVUploadCountButton>& beginDecompressButton() const {
    return row_.actionButton;
  }
  const std::shared_ptr<ui::Button>& showResultButton() const { return showResultButton_; }
  // Both are hidden until the owner shows them.
  const ui::ViewPtr& progress() const { return progress_; }
  const std::shared_ptr<ui::Label>& progressLabel() const { return progressLabel_; }

 private:
  ui::ViewPtr addFace();
  std::shared_ptr<ui::Label> addProgressText(const QString& text, double x);
  void showFace(const ui::ViewPtr& face);
  void enableButtons(bool enabled);

  const ui::ViewPtr decompressView_ = addFace();
  const ui::ViewPtr progressView_ = addFace();
  const ui::ViewPtr resultView_ = addFace();
  const PathRow row_;
  const ui::ViewPtr progress_;
  const std::shared_ptr<ui::Label> progressLabel_;
  const std::shared_ptr<ui::ImageView> loadingView_;
  const std::shared_ptr<ui::Button> showResultButton_;
};
