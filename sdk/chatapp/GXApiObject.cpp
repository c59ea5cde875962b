#include "sdk/chatapp/GXApiObject.h"

#include "platform/ui/view/Drawing.h"

void GXMediaMessage::setThumbImage(const ui::Image& image) {
  constexpr double kQuality = 0.6;
  if (image) thumbData = ui::jpegFile(image, kQuality);
}
