#include "app/features/photos/cleaner/ZVPhotoPickerHeaderView.h"

#include "app/features/photos/cleaner/CleanerLook.h"
#include "app/shared/views/Colors.h"
#include "platform/ui/view/Fonts.h"

namespace {

constexpr double kLogoSide = 52;
constexpr double kLineHeight = 22;

}  // namespace

ZVPhotoPickerHeaderView::ZVPhotoPickerHeaderView()
    : logoView_(add(std::make_shared<ui::ImageView>(ui::Image::named("ic_done_cloud")))),
      mainLabel_(
          add(std::make_shared<ui::Label>("照片已备份到Zelvar", ui::systemFont(18), Qt::white))),
      subLabel_(add(std::make_shared<ui::Label>())) {
  setBackgroundColor(colors::previewBar);
  mainLabel_->setAlignment(Qt::AlignHCenter);
  subLabel_->setAlignment(Qt::AlignHCenter);
  subLabel_->setHidden(true);
}

void ZVPhotoPickerHeaderView::setSizeString(const QString& size) {
  subLabel_->setHidden(size.isEmpty());
  subLabel_->setRuns({{"清理选中照片可以为您节省", ui::systemFont(14), Qt::white},
                      {size, ui::systemFont(18), Qt::white}});
}

void ZVPhotoPickerHeaderView::layout() {
  logoView_->setFrame({(width() - kLogoSide) / 2, 0, kLogoSide, kLogoSide});
  mainLabel_->setFrame({0, kLogoSide + 15, width(), kLineHeight});
  subLabel_->setFrame({0, mainLabel_->frame().bottom() + 9, width(), kLineHeight});
}
