#include "platform/ui/view/FrameScaler.h"

#include <QTransform>
#include <algorithm>
#include <cmath>
#include <cstring>

namespace ui {
namespace {

constexpr int kChannels = 4;

/// Separate channels and no aliasing let the compiler vectorise this, which takes O3.
__attribute__((optimize("O3"))) void addWeighted(uint16_t* __restrict sums,
                                                 const uchar* __restrict row, int length,
                                                 uint16_t weight) {
  for (int i = 0; i < length; ++i) sums[i] += static_cast<uint16_t>(row[i] * weight);
}

/// Blends neighbouring pixels of 8.8 fixed-point channels, all four channels in one word.
QRgb blend(const uint16_t* sums, const uint16_t* weights, int taps) {
  constexpr uint64_t kLowBytes = 0x00FF'00FF'00FF'00FF;
  constexpr uint64_t kHalves = 0x0080'0080'0080'0080;
  uint64_t total = kHalves;
  for (int tap = 0; tap < taps; ++tap) {
    uint64_t pixel = 0;
    std::memcpy(&pixel, sums + tap * kChannels, sizeof pixel);
    total += (((pixel + kHalves) >> 8) & kLowBytes) * weights[tap];
  }
  total = (total >> 8) & kLowBytes;
  total |= total >> 8;
  return static_cast<QRgb>((total & 0xFFFF) | ((total >> 16) & 0xFFFF'0000));
}

}  // namespace

FrameScaler::Axis::Axis(int from, int to) {
  const double step = static_cast<double>(from) / to;
  taps = std::min(static_cast<int>(std::ceil(step)) + 1, from);
  for (int pixel = 0; pixel < to; ++pixel) {
    const double begin = pixel * step;
    first.push_back(std::min(static_cast<int>(begin), from - taps));
    const auto covered = [&](int edge) {
      return std::lround(256 * std::clamp((edge - begin) / step, 0.0, 1.0));
    };
    for (int at = first.back(); at < first.back() + taps; ++at) {
      weights.push_back(static_cast<uint16_t>(covered(at + 1) - covered(at)));
    }
  }
}

FrameScaler::FrameScaler(QSize canvas, QSize output) : canvas_(canvas, QImage::Format_RGB32) {
  canvas_.fill(Qt::black);
  if (output == canvas || output.isEmpty()) return;
  output_ = QImage(output, QImage::Format_RGB32);
  output_.fill(Qt::black);
  columns_ = Axis(canvas.width(), output.width());
  rows_ = Axis(canvas.height(), output.height());
}

void FrameScaler::update(const QRect& part) {
  if (output_.isNull()) return;
  const auto shrink = QTransform::fromScale(1.0 * output_.width() / canvas_.width(),
                                            1.0 * output_.height() / canvas_.height());
  const QRect changed = shrink.mapRect(QRectF(part)).toAlignedRect() & output_.rect();
  std::vector<uint16_t> sums;
  for (int y = changed.top(); y <= changed.bottom(); ++y) {
    scaleRow(y, changed.left(), changed.right(), sums);
  }
}

void FrameScaler::scaleRow(int y, int left, int right, std::vector<uint16_t>& sums) {
  const int begin = columns_.first[left];
  const int length = (columns_.first[right] + columns_.taps - begin) * kChannels;
  sums.assign(length, 0);
  for (int tap = 0; tap < rows_.taps; ++tap) {
    const uint16_t weight = rows_.weights[y * rows_.taps + tap];
    const uchar* const row = canvas_.constScanLine(rows_.first[y] + tap) + begin * kChannels;
    if (weight > 0) addWeighted(sums.data(), row, length, weight);
  }
  auto* const target = reinterpret_cast<QRgb*>(output_.scanLine(y));
  for (int x = left; x <= right; ++x) {
    target[x] = blend(&sums[(columns_.first[x] - begin) * kChannels],
                      &columns_.weights[x * columns_.taps], columns_.taps);
  }
}

}  // namespace ui
