#include "app/features/settings/me/CyclingBanner.h"

#include "platform/events/Application.h"
#include "platform/ui/motion/Animate.h"
#include "platform/ui/view/Fonts.h"

namespace {

constexpr double kShownSeconds = 5;
constexpr double kRollSeconds = 0.3;

}  // namespace

CyclingBanner::CyclingBanner(QStringList titles) : titles_(std::move(titles)), label_(addLabel()) {
  setClips(true);
  setTakesTouches(false);
}

std::shared_ptr<ui::Label> CyclingBanner::addLabel() {
  const auto label =
      add(std::make_shared<ui::Label>(titles_[index_], ui::systemFont(16), Qt::black));
  label->setFrame(bounds());
  label->setResizing(ui::kFills);
  return label;
}

void CyclingBanner::didMoveToWindow() {
  if (!window() || titles_.size() < 2) return timer_.cancel();
  timer_.repeat(kShownSeconds, [this] { roll(); });
}

void CyclingBanner::roll() {
  using App = platform::Application;
  if (App::shared()->state() == App::State::background) return;  // nobody looks
  index_ = (index_ + 1) % static_cast<int>(titles_.size());
  const auto leaving = std::exchange(label_, addLabel());
  label_->setFrame(bounds().translated(0, height()));
  const auto move = [&] {
    leaving->setFrame(bounds().translated(0, -height()));
    label_->setFrame(bounds());
  };
  ui::animate(kRollSeconds, move, [leaving](bool) { leaving->removeFromParent(); });
}
