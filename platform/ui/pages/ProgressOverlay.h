#pragma once

#include <functional>

#include "base/Executor.h"
#include "platform/ui/view/View.h"

namespace ui {

class Label;

/// A dark box in the middle with a picture or spinner and some text. Showing it again replaces what
/// it shows and calls off a hide that was set for later.
class ProgressOverlay : public View {
 public:
  explicit ProgressOverlay(const QRectF& frame = {});

  void setCustomView(ViewPtr view);
  const ViewPtr& customView() const { return custom_; }
  void setDetails(const QString& details);

  void show(bool animated);
  void hide(bool animated, double afterSeconds = 0);
  bool isShown() const { return shown_; }
  /// After it has faded away.
  void setGone(std::function<void()> gone) { gone_ = std::move(gone); }

  void layout() override;

 private:
  void finishHiding();

  std::shared_ptr<View> box_;
  std::shared_ptr<Label> details_;
  ViewPtr custom_;
  std::function<void()> gone_;
  int round_ = 0;
  bool shown_ = false;
};

}  // namespace ui
