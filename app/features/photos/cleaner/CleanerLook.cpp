#include "app/features/photos/cleaner/CleanerLook.h"

#include "app/services/backup/cleaner/ZVPhotoCleanerStorage.h"
#include "app/shared/views/drawing/ViewAnimation.h"
#include "platform/ui/view/Fonts.h"

namespace cleaner {

std::shared_ptr<ZVUploadCountButton> makeBlueButton(const QString& title) {
  auto button = std::make_shared<ZVUploadCountButton>();
  button->setTitle(title);
  button->setTitleColor(Qt::white);
  button->setFont(ui::systemFont(16));
  button->setBackgroundImage(ui::Image::named("btn_blue"));
  button->setBackgroundImage(ui::Image::named("btn_blue_pressed"), ui::ButtonState::highlighted);
  button->setBackgroundImage(ui::Image::named("btn_blue_disable"), ui::ButtonState::disabled);
  return button;
}

std::shared_ptr<ui::Button> makeSelectionButton(Qt::Alignment side) {
  auto button = std::make_shared<ui::Button>(QString("全选"));
  button->setTitle("取消全选", ui::ButtonState::selected);
  button->setFont(ui::systemFont(16));
  button->setAlignment(side | Qt::AlignVCenter);
  button->setFrame({0, 0, 2 * button->intrinsicSize().width(), 44});
  return button;
}

void showSelection(ui::Button& button, ZVPhotoCleanerStorage& storage) {
  button.setEnabled(!storage.photoGroups().empty());
  button.setSelected(storage.isAllItemsSelected());
}

void showCount(ZVUploadCountButton& button, size_t count) {
  button.setEnabled(count > 0);
  const QString text = QString::number(count);
  if (text == button.countString()) return;
  button.setCountString(text);
  animationReboundEffect(*button.countLabel());
}

}  // namespace cleaner
