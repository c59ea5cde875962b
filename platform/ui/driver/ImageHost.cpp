#include "platform/ui/driver/ImageHost.h"

namespace ui {

ImageHost::ImageHost(QSizeF size, double scale) {
  Screen::main().configure(size, scale);
  Screen::main().setHost(this);
}

ImageHost::~ImageHost() {
  Screen::main().setHost(nullptr);
}

}  // namespace ui
