#include "app/features/preview/GifPlayer.h"

#include "platform/foundation/queues/Queue.h"

using platform::Queue;

std::shared_ptr<GifPlayer> GifPlayer::play(const QString& path, Show show) {
  auto player = std::make_shared<GifPlayer>();
  player->path_ = path;
  player->show_ = std::move(show);
  player->decodeNext();
  return player;
}

void GifPlayer::decodeNext() {
  if (!reader_) {
    reader_ = std::make_shared<QImageReader>(path_, "gif");
    reader_->setAutoDetectImageFormat(false);
  }
  const auto arrived = platform::onMain(weakly(std::bind_front(&GifPlayer::arrived, this)));
  Queue::global().async([reader = reader_, arrived] {
    const QImage frame = reader->read();
    arrived(frame, reader->nextImageDelay());
  });
}

void GifPlayer::arrived(const QImage& frame, int milliseconds) {
  if (frame.isNull()) {
    reader_ = nullptr;
    if (std::exchange(framesOfRound_, 0) > 1) decodeNext();
    return;
  }
  ++framesOfRound_;
  show_(ui::Image(frame));
  // By convention, a file that names next to no delay means a tenth of a second.
  const double seconds = milliseconds < 20 ? 0.1 : milliseconds / 1000.0;
  Queue::main().after(seconds, weakly([this] { decodeNext(); }));
}
