#pragma once

#include <cstdint>
#include <string_view>

/// Tells whether downloaded bytes are a PNG picture, and how large it is.
class QelImage {
 public:
  explicit QelImage(std::string_view bytes);

  bool isPng() const { return isPng_; }
  uint32_t width() const { return width_; }
  uint32_t height() const { return height_; }

 private:
  bool isPng_ = false;
  uint32_t width_ = 0;
  uint32_t height_ = 0;
};
