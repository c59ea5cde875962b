#pragma once

#include <QImageReader>
#include <functional>

#include "platform/ui/Object.h"
#include "platform/ui/view/Image.h"

/// Plays a GIF file over and over for as long as it is held. Frames are decoded one at a time on a
/// worker, so a long one costs no more memory than a short one. Main thread.
class GifPlayer final : public ui::Object {
 public:
  using Show = std::function<void(const ui::Image& frame)>;

  /// Shows nothing for a file that is no GIF.
  static std::shared_ptr<GifPlayer> play(const QString& path, Show show);

 private:
  void decodeNext();
  void arrived(const QImage& frame, int milliseconds);

  QString path_;
  Show show_;
  std::shared_ptr<QImageReader> reader_;  // one worker has it at a time
  int framesOfRound_ = 0;
};
