#include "app/pager/CloudPictureView.h"

#include "app/common/CloudItems.h"
#include "app/images/ItemPictures.h"

void CloudPictureView::setFile(const ZelvarFilePtr& file) {
  const int load = ++load_;
  setImage({});
  if (!file) return;
  showThumbnail(*file);
  thumbWithSize(*file, kFullSize, weakly([this, load](const ui::Image& image) {
    if (load == load_ && image) setImage(image, true);
  }));
}

/// Decoded here, during a page turn, so the smaller one is preferred.
void CloudPictureView::showThumbnail(const ZelvarFile& file) {
  for (const int size : {256, 640, 128}) {
    if (const ui::Image thumbnail = thumbWithSize(file, size)) return setImage(thumbnail);
  }
  setImage(defaultImage(kFullSize), false, true);
}
