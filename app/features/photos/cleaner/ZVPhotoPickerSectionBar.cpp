#include "app/features/photos/cleaner/ZVPhotoPickerSectionBar.h"

#include "app/features/photos/cleaner/CleanerLook.h"
#include "app/shared/views/Colors.h"
#include "platform/ui/motion/Animate.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"

class ZVPhotoPickerSectionCell final : public ui::Control {
 public:
  void show(const ZVAssetSectionContainer& group, bool isCurrent) {
    titleLabel_->setText(group.title());
    subTitleLabel_->setText(group.subTitle());
    for (const auto& label : {titleLabel_, subTitleLabel_}) {
      label->setTextColor(isCurrent ? colors::link : colors::detail);
    }
  }

  void layout() override {
    titleLabel_->setFrame({0, 7, width(), 15});
    subTitleLabel_->setFrame({0, 27, width(), 11});
  }

 private:
  std::shared_ptr<ui::Label> addLabel(double fontSize) {
    auto label = add(std::make_shared<ui::Label>(QString(), ui::systemFont(fontSize)));
    label->setAlignment(Qt::AlignHCenter);
    return label;
  }

  const std::shared_ptr<ui::Label> titleLabel_ = addLabel(14);
  const std::shared_ptr<ui::Label> subTitleLabel_ = addLabel(10);
};

ZVPhotoPickerSectionBar::ZVPhotoPickerSectionBar(
    const std::function<void(size_t)>& didPressedCellAtIndex)
    : ImageView(ui::Image::named("tab_bg.png")), slider_(add(std::make_shared<ui::View>())) {
  setTakesTouches(true);
  slider_->setBackgroundColor(colors::link);
  for (size_t index = 0; index < ZVPreFilterStorage::kContainerCount; ++index) {
    items_.push_back(add(std::make_shared<ZVPhotoPickerSectionCell>()));
    items_.back()->onTap([=](ui::Control&) { didPressedCellAtIndex(index); });
  }
}

void ZVPhotoPickerSectionBar::reloadData(const ZVPreFilterStorage& storage) {
  for (size_t index = 0; index < items_.size(); ++index) {
    items_[index]->show(storage.assetContainers()[index], index == storage.containerIndex());
  }
  if (std::exchange(selectedIndex_, storage.containerIndex()) == storage.containerIndex()) return;
  ui::animate(0.15, [this] { updateSlider(); });
}

void ZVPhotoPickerSectionBar::layout() {
  const double cellWidth = width() / static_cast<double>(items_.size());
  double left = 0;
  for (const auto& cell : items_) {
    cell->setFrame({left, 0, cellWidth, height()});
    left += cellWidth;
  }
  updateSlider();
}

void ZVPhotoPickerSectionBar::updateSlider() {
  const QRectF cell = items_[selectedIndex_]->frame();
  const double thickness = 4 * ui::Screen::main().pixel();
  slider_->setFrame(
      {cell.left() + cell.width() / 4, height() - thickness, cell.width() / 2, thickness});
}
