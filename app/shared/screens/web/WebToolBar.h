#pragma once

#include "platform/ui/controls/Button.h"
#include "platform/ui/controls/Spinner.h"
#include "platform/ui/view/ImageView.h"

/// The bar under a web page: back, forward and refresh, which a spinner replaces during a load.
/// Main thread.
class WebToolBar final : public ui::ImageView {
 public:
  static constexpr double kHeight = 50;

  WebToolBar();

  void setLoading(bool loading);
  void layout() override;

  const std::shared_ptr<ui::Button> backwardButton;
  const std::shared_ptr<ui::Button> forwardButton;
  const std::shared_ptr<ui::Button> refreshButton;

 private:
  const std::shared_ptr<ui::Spinner> loadingView_;
};
