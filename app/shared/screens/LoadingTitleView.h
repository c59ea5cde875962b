#pragma once

#include "app/shared/views/messages/XKActivityIndicatorView.h"
#include "platform/ui/controls/Button.h"

/// A page's title with a spinner in front of it while the page loads, and a small picture behind
/// it. Main thread.
class LoadingTitleView final : public ui::View {
 public:
  explicit LoadingTitleView(const QString& title);

  const std::shared_ptr<ui::Button>& titleButton() const { return titleButton_; }
  const std::shared_ptr<ui::Button>& titleImageButton() const { return titleImageButton_; }
  const std::shared_ptr<XKActivityIndicatorView>& titleLoadingView() const {
    return titleLoadingView_;
  }
  void setTitle(const QString& title);

  void layout() override;

 private:
  const std::shared_ptr<ui::Button> titleButton_;
  const std::shared_ptr<ui::Button> titleImageButton_;
  const std::shared_ptr<XKActivityIndicatorView> titleLoadingView_;
};
