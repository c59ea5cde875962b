#pragma once

#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/ui/pages/Keys.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

namespace ui {
class Gesture;
class ScrollView;
}  // namespace ui

/// Lies above the content of a list: pulled down far enough and released, it starts a refresh and
/// stays in sight until that has ended. Put it in with ScrollViewRefresh.h. While it refreshes, the
/// list's inset is larger by its height, so others change that inset with addToInset() only. Main
/// thread.
class UWRefreshView final : public ui::View, public ui::Refreshable {
 public:
  enum Status : unsigned { idle = 0, pulling = 1, refreshing = 2, succeeded = 3, failed = 4 };
  using StartBlock = std::function<void(UWRefreshView&)>;

  UWRefreshView(const QRectF& frame, StartBlock startBlock);
  ~UWRefreshView() override;

  Status status() const { return status_; }
  /// Also while it is being pulled.
  bool isRefreshing() const { return status_ != idle; }

  void startRefresh() { setStatus(refreshing); }
  void refresh() override { startRefresh(); }
  void endRefresh() { end(succeeded); }
  void errorEndRefresh() { end(failed); }
  /// Between 0 and 1000 seconds, but not before a person has seen that something happened; else at
  /// once.
  void endRefreshAfterDelay(double seconds) { endAfterDelay(succeeded, seconds); }
  void errorEndRefreshAfterDelay(double seconds) { endAfterDelay(failed, seconds); }
  void cancelAfterDelayEndRefresh();

  const std::shared_ptr<ui::ImageView>& imageView() const { return imageView_; }
  const std::shared_ptr<ui::Label>& textLabel() const { return textLabel_; }
  QString defaultText;
  QString freeText;
  QString triggeredText;
  QString successText;
  QString errorText;
  ui::Image defaultImage;
  ui::Image iconImage;
  ui::Image successImage;
  ui::Image errorImage;
  /// How far to pull.
  double triggerOffset;
  /// Radians a second.
  double rotationSpeed;
  /// The icon turns with the pull.
  bool draggingAnimationEnabled = true;

  void layout() override;
  void willMoveToParent(ui::View* parent) override;
  void didMoveToParent() override;
  void didMoveToWindow() override;

 private:
  ui::ScrollView* scrollView() const;
  void scrollViewDidScrollWithPan(const ui::Gesture& pan);
  void setStatus(Status status);
  void showRefreshing();
  void showEnd();
  void goIdle();
  void setRoom(bool open);
  void end(Status status);
  void endAfterDelay(Status status, double seconds);
  void look(const ui::Image& image, const QString& text);
  void turnTo(double degrees);
  void playRotateAnimation();

  const StartBlock startBlock_;
  const std::shared_ptr<ui::ImageView> imageView_;
  const std::shared_ptr<ui::Label> textLabel_;
  Status status_ = idle;
  int change_ = 0;  // counts changes, so that a late end of an animation finds out that it is late
  bool hasRoom_ = false;
  int panTarget_ = 0;
  platform::DelayedCalls calls_;
};
