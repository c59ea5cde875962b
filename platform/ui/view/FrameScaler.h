#pragma once

#include <QImage>
#include <cstdint>
#include <vector>

namespace ui {

/// Shrinks frames that were painted at a whole scale to the size of a display, by averaging areas.
/// An output pixel depends on nothing but the canvas under it, so partial updates leave no seams.
/// One thread at a time.
class FrameScaler {
 public:
  FrameScaler() = default;
  /// The output is at most as large as the canvas.
  FrameScaler(QSize canvas, QSize output);

  QImage& canvas() { return canvas_; }
  const QImage& output() const { return output_.isNull() ? canvas_ : output_; }
  /// Brings the output up to date with this part of the canvas.
  void update(const QRect& part);

 private:
  /// For each output pixel along one axis: its first canvas pixel and `taps` weights that add up
  /// to 256.
  struct Axis {
    Axis() = default;
    Axis(int from, int to);
    int taps = 0;
    std::vector<int> first;
    std::vector<uint16_t> weights;
  };

  void scaleRow(int y, int left, int right, std::vector<uint16_t>& sums);

  QImage canvas_;
  QImage output_;  // null when it would be the same as the canvas
  Axis columns_;
  Axis rows_;
};

}  // namespace ui
