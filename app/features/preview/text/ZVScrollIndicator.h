#pragma once

#include "platform/ui/view/ImageView.h"

/// The thin marker that tells where in a text its page lies. Main thread.
class ZVScrollIndicator final : public ui::View {
 public:
  ZVScrollIndicator();

  void setTotalCount(int count) { relayout(count_, count); }
  void setIndex(int index) { relayout(index_, index); }
  void layout() override;

 private:
  const std::shared_ptr<ui::ImageView> thumb_ = add(std::make_shared<ui::ImageView>());
  int count_ = 0;
  int index_ = 0;
};
