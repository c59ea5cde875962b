#include "app/features/files/categories/ZVTypeImageViewController.h"

#include "app/features/files/groups/ZVGroupListViewController.h"
#include "app/shared/views/drawing/ImageColor.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "platform/ui/pages/NavigationController.h"

namespace {

constexpr double kGroupRowHeight = 52;
constexpr double kIndent = 13;
constexpr double kChevronMargin = 15;

ui::Image plain(const QColor& color) {
  return autoResizableImage(imageWithSize({3, 3}, color));
}

class GroupsRow final : public ui::CollectionCell {
 public:
  explicit GroupsRow(ui::Control::Handler tapped)
      : button_(contentView()->add(std::make_shared<ui::Button>("分组照片", std::move(tapped)))),
        chevron_(button_->add(
            std::make_shared<ui::ImageView>(ui::Image::named("listview_ic_index.png")))) {
    setFrame(QRectF(0, 0, 0, kGroupRowHeight));
    button_->setImage(ui::Image::named("photo_ic_albumslist.png"));
    button_->setTitleColor(Qt::black);
    button_->setAlignment(Qt::AlignLeft);
    button_->setImageInsets({kIndent, 0, -kIndent, 0});
    button_->setTitleInsets({2 * kIndent, 0, -2 * kIndent, 0});
    button_->setBackgroundImage(plain({241, 241, 245}));
    button_->setBackgroundImage(plain({233, 233, 240}), ui::ButtonState::highlighted);
  }

  void layout() override {
    CollectionCell::layout();
    button_->setFrame(bounds());
    chevron_->setCenter({width() - kChevronMargin - chevron_->width() / 2, height() / 2});
  }

 private:
  const std::shared_ptr<ui::Button> button_;
  const std::shared_ptr<ui::ImageView> chevron_;
};

}  // namespace

ZVTypeImageViewController::ZVTypeImageViewController()
    : BrowserListViewController({.emptyImage = "img_empty_photo",
                                 .emptyText = "图片列表为空",
                                 .emptyDetail = "开启相册备份，节约手机空间",
                                 .tapCode = 31018,
                                 .menuCode = 31019}) {
  setTopStrip(std::make_shared<GroupsRow>(weakly([this](ui::Control&) { groupAction(); })));
}

void ZVTypeImageViewController::beginLoadData(bool refresh) {
  BrowserListViewController::beginLoadData(refresh);
  loadCategory(Category::pictures, refresh);
}

void ZVTypeImageViewController::groupAction() {
  if (isEditing()) quitParentViewControllerEditMode();
  navigationController()->push(std::make_shared<ZVGroupListViewController>(), true);
}

QString ZVTypeImageViewController::footerViewText() const {
  return QString("%1张图片").arg(itemCount());
}
