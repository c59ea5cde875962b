#include "app/shared/picker/UploadAlbumAuthorizationViewController.h"

#include "app/common/NotificationNames.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "app/shared/views/Colors.h"
#include "platform/ui/view/Fonts.h"

ui::PagePtr UploadAlbumAuthorizationViewController::showOver(ui::ViewController& page) {
  const auto cover = std::make_shared<UploadAlbumAuthorizationViewController>();
  page.addChild(cover);
  cover->view()->setFrame(page.view()->bounds());
  cover->view()->setResizing(ui::kFills);
  page.view()->add(cover->view());
  return cover;
}

void UploadAlbumAuthorizationViewController::viewDidLoad() {
  view()->setBackgroundColor(colors::formPage);
  guideImageView_ =
      view()->add(std::make_shared<ui::ImageView>(ui::Image::named("album_auth_error_ios7.png")));
  warningIconImageView_ =
      view()->add(std::make_shared<ui::ImageView>(ui::Image::named("ico_warnning_blue.png")));
  titleLabel_ = view()->add(
      std::make_shared<ui::Label>("需要您开启照片访问权限", ui::systemFont(17), colors::caption));
  subtitleLabel_ = view()->add(std::make_shared<ui::Label>("在窗口上方的“权限”菜单中允许访问照片",
                                                           ui::systemFont(14), colors::detail));
  for (const ui::ViewPtr& child : view()->children()) child->sizeToFit();
  observer_.observe(kZVLoadPhotoAssetsFinishNotification, [this](const auto&) {
    if (ZVAlbumsManager::albumLibraryAccessible()) removeFromParent();
  });
}

void UploadAlbumAuthorizationViewController::viewDidLayoutSubviews() {
  const QPointF middle = view()->bounds().center();
  const double iconRoom = warningIconImageView_->width() + 6;
  guideImageView_->setCenter(middle - QPointF(0, 90));
  titleLabel_->setCenter(middle + QPointF(iconRoom / 2, 20));
  warningIconImageView_->setCenter(titleLabel_->center() -
                                   QPointF((titleLabel_->width() + iconRoom + 6) / 2, 0));
  subtitleLabel_->setCenter(middle + QPointF(0, 50));
}
