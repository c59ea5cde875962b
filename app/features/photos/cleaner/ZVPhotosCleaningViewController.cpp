#include "app/features/photos/cleaner/ZVPhotosCleaningViewController.h"

#include "app/features/photos/cleaner/CleanerLook.h"
#include "app/features/photos/cleaner/ZVCleaningProgressView.h"
#include "app/shared/views/Colors.h"
#include "base/Clock.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"

namespace {

constexpr int64_t kCountMs = 4000;
constexpr double kFrameSeconds = 1.0 / 30;

}  // namespace

void ZVPhotosCleaningViewController::viewDidLoad() {
  view()->setBackgroundColor(Qt::white);
  setTitle("清理手机已备份照片");
  navigationItem()->setRightItem(
      ui::BarItem::text("取消", weakly([this](ui::BarItem&) { dismiss(true); })));
  const QSizeF screen = ui::Screen::main().size();
  const double side = std::min(screen.width(), screen.height()) * 2 / 3;
  gaugeView_ = view()->add(std::make_shared<ZVCleaningProgressView>(QRectF(0, 0, side, side)));
  gaugeView_->setNonRepetitive(true);
  gaugeView_->setFinishedBlock(weakly([this] { gaugeFinished(); }));
  cleaningLabel_ = addLabel("正在清理...", 16, colors::detail);
  spaceDescLabel_ = addLabel("为您节省", 16, colors::link);
  spaceLabel_ = addLabel({}, 48, colors::link);
  showSpace();
}

std::shared_ptr<ui::Label> ZVPhotosCleaningViewController::addLabel(const QString& text,
                                                                    double fontSize,
                                                                    const QColor& color) {
  auto label = view()->add(std::make_shared<ui::Label>(text, ui::systemFont(fontSize), color));
  label->setAlignment(Qt::AlignHCenter);
  return label;
}

void ZVPhotosCleaningViewController::viewDidLayoutSubviews() {
  const double width = view()->width();
  gaugeView_->setCenter({width / 2, topGuideLength() + 70 + gaugeView_->height() / 2});
  const double below = gaugeView_->frame().bottom();
  cleaningLabel_->setFrame({0, below + 16, width, 24});
  spaceDescLabel_->setFrame({0, below + 84, width, 24});
  spaceLabel_->setFrame({0, below + 110, width, 64});
}

void ZVPhotosCleaningViewController::viewDidAppear(bool) {
  if (gaugeView_->progress() > 0) return;
  gaugeView_->setProgress(100, true);
  countStartMs_ = base::clock().monotonicMs();
  displayLink_.repeat(kFrameSeconds, [this] { animateProgress(); });
  animateProgress();
}

void ZVPhotosCleaningViewController::animateProgress() {
  const int64_t elapsedMs = base::clock().monotonicMs() - countStartMs_;
  animationValue_ = std::min(spaceValue_, 1 + elapsedMs * spaceValue_ / kCountMs);
  if (animationValue_ == spaceValue_) displayLink_.cancel();
  showSpace();
}

void ZVPhotosCleaningViewController::showSpace() {
  const QColor color = spaceDescLabel_->textColor();
  spaceLabel_->setRuns({{QString::number(animationValue_), spaceLabel_->font(), color},
                        {spaceUnit_, ui::systemFont(18), color}});
}

void ZVPhotosCleaningViewController::gaugeFinished() {
  spaceDescLabel_->setTextColor(colors::success);
  showSpace();
  cleaningLabel_->setText("清理完成");
  navigationItem()->rightItem()->setTitle("完成");
}
