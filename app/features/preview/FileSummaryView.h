#pragma once

#include "platform/ui/controls/Button.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "sdk/cloud/model/ModelTypes.h"

/// Stands for a file whose content is not shown: its icon, name and size, then a hint and a blue
/// button. Main thread.
class FileSummaryView final : public ui::View {
 public:
  static constexpr const char* kDownloadFirstHint = "此文件类型无法预览\n下载后可以用其他应用打开";

  /// The icon's centre lies this far below the first quarter of the height.
  explicit FileSummaryView(double iconShift);

  void setFile(const ZelvarFile& file);
  void setName(const QString& name);
  /// Empty for none.
  void setHint(const QString& hint);
  const std::shared_ptr<ui::Button>& button() const { return button_; }
  /// Lies where the hint does, and keeps its size.
  void setAccessory(ui::ViewPtr view) { accessory_ = add(std::move(view)); }

  void layout() override;

 private:
  std::shared_ptr<ui::Label> addLabel(double fontSize, const QColor& color);

  const double iconShift_;
  const std::shared_ptr<ui::ImageView> fileIconImageView_;
  const std::shared_ptr<ui::Label> fileNameLabel_;
  const std::shared_ptr<ui::Label> fileSizeLabel_;
  const std::shared_ptr<ui::Label> tipsLabel_;
  const std::shared_ptr<ui::Button> button_;
  ui::ViewPtr accessory_;
};
