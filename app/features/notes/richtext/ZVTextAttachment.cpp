#include "app/features/notes/richtext/ZVTextAttachment.h"

#include "app/shared/views/drawing/ImageResize.h"
#include "platform/ui/view/Screen.h"

ZVTextAttachment ZVTextAttachment::attachmentWithImage(const ui::Image& image, QSizeF size,
                                                       const QVariantMap& userInfo, double margin) {
  if (!image) return {};
  return {changeToSize(image, size), {{}, size / imageScaleWithSize(size, margin)}, userInfo};
}

double ZVTextAttachment::imageScaleWithSize(QSizeF size, double margin) {
  const QSizeF room = ui::Screen::main().size() - QSizeF(2 * margin, 2 * margin);
  return std::max({1.0, size.width() / room.width(), size.height() / room.height()});
}
