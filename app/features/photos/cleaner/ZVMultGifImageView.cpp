#include "app/features/photos/cleaner/ZVMultGifImageView.h"

ZVMultGifImageView::ZVMultGifImageView(std::vector<Clip> clips)
    : ImageView(clips.front().image), clips_(std::move(clips)) {}

void ZVMultGifImageView::didMoveToWindow() {
  if (window() && !isOver_) playPass();
}

void ZVMultGifImageView::playPass() {
  setImage(clips_[index_].image);
  ui::KeyAnimation pass = clips_[index_].pass;
  pass.finished = weakly([this](bool finished) {
    if (finished && window()) passEnded();
  });
  ui::play(*this, "pass", std::move(pass));
}

void ZVMultGifImageView::passEnded() {
  if (++passes_ != clips_[index_].loopCount && !nonRepetitive_) return playPass();
  passes_ = 0;
  isOver_ = index_ + 1 == clips_.size();
  if (!isOver_) {
    ++index_;
    return playPass();
  }
  if (const auto delegate = delegate_.lock()) delegate->multGifImageViewDidFinishPlaying(*this);
}
