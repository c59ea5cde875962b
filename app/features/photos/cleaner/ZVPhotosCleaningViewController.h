#pragma once

#include "platform/foundation/queues/Timer.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/view/Label.h"

class ZVCleaningProgressView;

/// Shown after a cleaning: the gauge runs to its end while the freed space counts up. Main thread.
class ZVPhotosCleaningViewController final : public ui::ViewController {
 public:
  ZVPhotosCleaningViewController(int64_t spaceValue, QString spaceUnit)
      : spaceValue_(spaceValue), spaceUnit_(std::move(spaceUnit)) {}

  void viewDidLoad() override;
  void viewDidAppear(bool animated) override;
  void viewDidLayoutSubviews() override;

 private:
  std::shared_ptr<ui::Label> addLabel(const QString& text, double fontSize, const QColor& color);
  void animateProgress();
  void showSpace();
  void gaugeFinished();

  const int64_t spaceValue_;
  const QString spaceUnit_;
  int64_t animationValue_ = 0;
  int64_t countStartMs_ = 0;
  std::shared_ptr<ZVCleaningProgressView> gaugeView_;
  std::shared_ptr<ui::Label> cleaningLabel_;
  std::shared_ptr<ui::Label> spaceDescLabel_;
  std::shared_ptr<ui::Label> spaceLabel_;
  platform::Timer displayLink_;
};
