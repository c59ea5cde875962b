#pragma once

#include "platform/ui/controls/Button.h"
#include "platform/ui/view/Label.h"

/// Covers a window while a count label shrinks to a dot and flies to a target, whose parent then
/// bounces. Takes the touches meanwhile and removes itself. Main thread.
class ZVMaskButton final : public ui::Button {
 public:
  explicit ZVMaskButton(const QRectF& frame);

  /// Takes the label out of its parent.
  void showWithLabel(const std::shared_ptr<ui::Label>& label, ui::View& target);

 private:
  void fly(const ui::View& from, QPointF to);
  void animationDidStop();

  ui::Weak<ui::View> toView_;
};

/// Plays that in the page's window.
void animationFromeLabel(const std::shared_ptr<ui::Label>& label, ui::View& target,
                         ui::ViewController& page);
