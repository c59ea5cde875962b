#pragma once

#include "platform/ui/pages/NavigationBar.h"
#include "platform/ui/view/Label.h"

/// A navigation bar over a backdrop that reaches up behind the status bar. Main thread.
class BlurNavigationBar : public ui::NavigationBar {
 public:
  const ui::ViewPtr& bgMaskView() const { return backdrop(); }
};

/// One that can show a line of text, too, and keeps title views in its middle, whatever lies beside
/// them.
class ZVCustomNavigationBar final : public BlurNavigationBar {
 public:
  const std::shared_ptr<ui::Label>& promptLabel() const { return promptLabel_; }
  /// Makes the bar higher. Null removes it.
  void setPromptLabel(std::shared_ptr<ui::Label> label);
  bool adaptiveTitleView() const { return adaptiveTitleView_; }
  /// The title view gives way to the items beside it.
  void setAdaptiveTitleView(bool adaptive) { relayout(adaptiveTitleView_, adaptive); }

  QSizeF sizeThatFits(QSizeF available) const override;
  void layout() override;

 private:
  std::shared_ptr<ui::Label> promptLabel_;
  bool adaptiveTitleView_ = false;
};
