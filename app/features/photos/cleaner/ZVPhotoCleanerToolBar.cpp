#include "app/features/photos/cleaner/ZVPhotoCleanerToolBar.h"

#include "app/features/photos/cleaner/CleanerLook.h"
#include "app/shared/views/Colors.h"
#include "platform/ui/motion/Animate.h"
#include "platform/ui/view/Fonts.h"

namespace {

constexpr double kSlideSeconds = 0.2;
constexpr double kButtonGap = 10;
constexpr double kMargin = 7;

QTransform outOfSight() {
  return QTransform::fromTranslate(0, cleaner::kToolBarHeight);
}

}  // namespace

ZVPhotoCleanerToolBar::ZVPhotoCleanerToolBar()
    : ImageView(ui::Image::named("tab_bg.png")),
      deleteButton(add(std::make_shared<ZVUploadCountButton>())),
      uploadButton(add(cleaner::makeBlueButton("上传"))) {
  setTakesTouches(true);
  setHidden(true);
  setTransform(outOfSight());
  deleteButton->setTitle("删除本地");
  deleteButton->setFont(ui::systemFont(16));
  deleteButton->setTitleColor(colors::link);
  deleteButton->setTitleColor(Qt::lightGray, ui::ButtonState::disabled);
  deleteButton->setBackgroundImage(ui::Image::named("btn_white.png"));
  deleteButton->setBackgroundImage(ui::Image::named("btn_white_pressed.png"),
                                   ui::ButtonState::highlighted);
  deleteButton->setCornerRadius(5);
  deleteButton->setBorder(0.5, Qt::lightGray);
}

void ZVPhotoCleanerToolBar::setShow(bool show) {
  if (std::exchange(show_, show) == show) return;
  setHidden(false);
  ui::animate(
      kSlideSeconds, [this] { setTransform(show_ ? QTransform() : outOfSight()); },
      weakly([this](bool) { setHidden(!show_); }));
}

void ZVPhotoCleanerToolBar::layout() {
  const QRectF left(kButtonGap, kMargin, (width() - 3 * kButtonGap) / 2, height() - 2 * kMargin);
  deleteButton->setFrame(left);
  uploadButton->setFrame(left.translated(left.width() + kButtonGap, 0));
}
