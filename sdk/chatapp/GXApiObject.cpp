#include "sdk/chatapp/GXApiObject.h"

#include "platform/ui/view/Drawing.h"

void GXMediaMessage::setThumbImage(const ui::Image& image) {
  if (!image) return;
  // Fine patterns take more bytes than others.
  for (const double quality : {0.6, 0.4, 0.2, 0.1}) {
    thumbData = ui::jpegFile(image, quality);
    if (thumbData.size() <= kLargestThumb) return;
  }
}
