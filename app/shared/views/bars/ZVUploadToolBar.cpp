#include "app/shared/views/bars/ZVUploadToolBar.h"

#include "app/shared/views/drawing/ImageResize.h"
#include "platform/ui/motion/Animate.h"

ZVUploadToolBar::ZVUploadToolBar(const QRectF& frame)
    : ImageView(autoResizableImage(ui::Image::named("tab_bg"))), row_(framed(frame), "上传", 5) {
  setTakesTouches(true);
}

ui::View& ZVUploadToolBar::framed(const QRectF& frame) {
  setFrame(frame);
  return *this;
}

void ZVUploadToolBar::setShow(bool show) {
  constexpr double kSeconds = 0.2;
  if (std::exchange(show_, show) == show) return;
  const auto below = QTransform::fromTranslate(0, height());
  if (show) {
    setTransform(below);
    setHidden(false);
    return ui::animate(kSeconds, [&] { setTransform({}); });
  }
  ui::animate(
      kSeconds, [&] { setTransform(below); }, weakly([this](bool) {
        if (show_) return;  // shown again meanwhile
        setTransform({});
        setHidden(true);
      }));
}
