#include "platform/ui/view/AnimatedImageView.h"

#include <QBuffer>
#include <QImageReader>
#include <cmath>

#include "base/Executor.h"
#include "platform/ui/view/Screen.h"

namespace ui {
namespace {

constexpr size_t kMostFrames = 600;
constexpr double kQuickest = 0.02;  // files that say less mean a tenth of a second

}  // namespace

void AnimatedImageView::setFile(const QByteArray& gif, int rounds) {
  stop();
  frames_.clear();
  frame_ = 0;
  QBuffer buffer;
  buffer.setData(gif);
  if (!buffer.open(QIODevice::ReadOnly)) return setImage(Image());
  QImageReader reader(&buffer);
  while (frames_.size() < kMostFrames && reader.canRead()) {
    const QImage image = reader.read();
    if (image.isNull()) break;
    const double seconds = reader.nextImageDelay() / 1000.0;
    frames_.push_back({Image(image, Screen::main().scale()), seconds < kQuickest ? 0.1 : seconds});
  }
  const int own = reader.loopCount();  // −1 is for ever, else how often it is repeated
  rounds_ = rounds >= 0 ? rounds : own < 0 ? 0 : own + 1;
  setImage(frames_.empty() ? Image() : frames_.front().image);
}

void AnimatedImageView::start() {
  if (playing_ || frames_.empty()) return;
  playing_ = true;
  done_ = 0;
  frame_ = 0;
  setImage(frames_.front().image);
  ++play_;
  next();
}

void AnimatedImageView::stop() {
  playing_ = false;
  ++play_;
}

void AnimatedImageView::didMoveToWindow() {
  if (!window()) stop();
}

void AnimatedImageView::next() {
  const auto wait = base::Millis(std::lround(frames_[frame_].seconds * 1000));
  base::mainExecutor()->postAfter(wait, weakly([this, play = play_] {
                                    if (play != play_) return;
                                    if (++frame_ == frames_.size()) {
                                      if (++done_ == rounds_) {
                                        playing_ = false;
                                        if (const auto ended = ended_) ended();
                                        return;
                                      }
                                      frame_ = 0;
                                    }
                                    setImage(frames_[frame_].image);
                                    next();
                                  }));
}

}  // namespace ui
