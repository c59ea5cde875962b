#pragma once

#include "app/services/tasks/records/ZVTaskInfo.h"
#include "app/shared/pager/ZVPreviewBaseViewController.h"
#include "app/shared/views/messages/CircleProgressView.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/ui/controls/Button.h"

/// A viewer's bar button that follows the download of the file on screen: a ring while it runs, a
/// sign at its end. A tap pauses a running download, and otherwise calls the action. Main thread.
class downloadButtonCustomView final : public ui::View {
 public:
  explicit downloadButtonCustomView(const QRectF& frame);

  void setCurrentVC(ui::Weak<ZVPreviewBaseViewController> viewer) { currentVC_ = viewer; }
  void setAction(std::function<void()> action) { action_ = std::move(action); }
  /// Looks for the file's task. Done half a second after creation; call it when the file changes.
  void loadTask();
  const std::shared_ptr<CircleProgressView>& progressView() const { return progressView_; }
  /// The button also takes touches around its picture.
  bool contains(QPointF point) const override { return downloadButton_->contains(point); }

 private:
  bool isOfCurrentFile(const ZVTaskInfoPtr& task) const;
  void updateState();
  void showIcon(const char* name, bool isTemplate);
  void buttonPressedAction();

  const std::shared_ptr<ui::Button> downloadButton_;
  const std::shared_ptr<CircleProgressView> progressView_;
  ZVTaskInfoPtr taskInfo_;
  ui::Weak<ZVPreviewBaseViewController> currentVC_;
  std::function<void()> action_;
  platform::DelayedCalls calls_;
  platform::Observer observer_{this};
};
