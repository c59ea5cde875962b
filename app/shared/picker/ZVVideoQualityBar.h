#pragma once

#include "platform/ui/controls/Button.h"

class ZVVideoQualityBar;

class ZVVideoQualityBarDelegate {
 public:
  virtual ~ZVVideoQualityBarDelegate() = default;
  /// The user has picked an option.
  virtual void settingChanged(ZVVideoQualityBar&, bool /*isOrigin*/) {}
};

/// Two radio buttons: videos are compressed before their upload, or keep their original quality. A
/// new bar is on the original. Main thread.
class ZVVideoQualityBar final : public ui::View {
 public:
  explicit ZVVideoQualityBar(const QRectF& frame);

  void setDelegate(ui::Weak<ZVVideoQualityBarDelegate> delegate) { delegate_ = delegate; }
  bool isOrigin() const { return originQualityButton_->isSelected(); }
  void setIsOrigin(bool isOrigin);

 private:
  std::shared_ptr<ui::Button> addOption(const QString& title, double x, bool isOrigin);
  void radioButtonClick(bool isOrigin);

  const std::shared_ptr<ui::Button> highQualityButton_;
  const std::shared_ptr<ui::Button> originQualityButton_;
  ui::Weak<ZVVideoQualityBarDelegate> delegate_;
};
