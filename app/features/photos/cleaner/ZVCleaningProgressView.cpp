#include "app/features/photos/cleaner/ZVCleaningProgressView.h"

namespace {

std::vector<ZVMultGifImageView::Clip> cleaningClips() {
  using What = ui::KeyAnimation::What;
  const auto grow = ui::KeyAnimation::fromTo(What::scale, 0.2, 1, 0.6);
  auto pulse = ui::KeyAnimation::fromTo(What::scale, 1, 1, 1);
  pulse.keys = {{0, 1}, {0.5, 0.75}, {1, 1}};
  return {{ui::Image::named("ico_cleanup_showup_card"), grow, 1},
          {ui::Image::named("ico_cleanup_delete"), pulse, 0},
          {ui::Image::named("ico_cleanup_dismiss"), grow, 1}};
}

}  // namespace

ZVCleaningProgressView::ZVCleaningProgressView(const QRectF& frame)
    : ZVGaugeView(frame), gifView_(add(std::make_shared<ZVMultGifImageView>(cleaningClips()))) {
  gifView_->setCenter(bounds().center());
  add(std::make_shared<ui::ImageView>(ui::Image::named("cleaning_mobile")))
      ->setCenter(bounds().center());
}

void ZVCleaningProgressView::willFinishAnimattion() {
  ZVGaugeView::willFinishAnimattion();
  if (const auto finished = finished_) finished();
}
