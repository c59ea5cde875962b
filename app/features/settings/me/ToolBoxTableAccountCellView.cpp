#include "app/features/settings/me/ToolBoxTableAccountCellView.h"

#include "app/common/LogModules.h"
#include "app/common/text/CloudStorageNum.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/ZVUserManager.h"
#include "app/shared/images/TZImageView.h"
#include "app/shared/screens/LinearProgressView.h"
#include "app/shared/views/Colors.h"
#include "platform/foundation/Log.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace {

constexpr double kHeight = 100;
constexpr double kMargin = 15;
constexpr double kAvatarSide = 60;
constexpr double kLoginTypeSide = 16;
constexpr double kLeastProgress = 0.02;
constexpr qsizetype kLongestNonLogo = 3;

std::shared_ptr<ui::Label> greyLabel() {
  return std::make_shared<ui::Label>(QString(), ui::systemFont(13), colors::formText);
}

ui::Image barImage(const char* name) {
  return ui::Image::named(name).withCapInsets({3, 0, 3, 0});
}

ui::Image loginTypeImage() {
  const ZVLoginType type = ZVLoginManager::sharedInstance()->loginType();
  if (type == ZVLoginType::none) return {};
  return ui::Image::named(type == ZVLoginType::gabblo ? "gabblo.png" : "kx.png");
}

}  // namespace

ToolBoxTableAccountCellView::ToolBoxTableAccountCellView()
    : avatarImageView_(add(std::make_shared<TZImageView>(
          QRectF(kMargin, (kHeight - kAvatarSide) / 2, kAvatarSide, kAvatarSide)))),
      userNameLabel_(add(std::make_shared<ui::Label>(QString(), ui::systemFont(18), Qt::black))),
      loginTypeImageView_(add(std::make_shared<ui::ImageView>())),
      userId_(add(greyLabel())),
      alreadyUseLabel_(add(greyLabel())),
      capacityProgress_(add(std::make_shared<LinearProgressView>())) {
  setFrame({0, 0, 0, kHeight});
  setBackgroundColor(Qt::white);
  avatarImageView_->setCornerRadius(kAvatarSide / 2);
  avatarImageView_->setClips(true);
  avatarImageView_->fadeMode = TZImageFade::never;
  avatarImageView_->loadingImage = ui::Image::named("user_avatar.png");
  avatarImageView_->failureImage = avatarImageView_->loadingImage;
  alreadyUseLabel_->setAlignment(Qt::AlignRight);
  capacityProgress_->setBgImage(barImage("progressbar_bg"));
  capacityProgress_->setPgressImage(barImage("progressbar"));
  capacityProgress_->setMinimumWidth(false);
  for (const ui::ViewPtr& child : children()) child->setTakesTouches(false);
}

double ToolBoxTableAccountCellView::storageProgress(uint64_t used, uint64_t total) {
  const double ratio = CloudStorageNum(used, 0).calMultiple(CloudStorageNum(total, 0));
  return used == 0 ? 0 : std::clamp(ratio, kLeastProgress, 1.0);
}

void ToolBoxTableAccountCellView::setUpAccountInfoView() {
  const ZelvarUserPtr user = ZVUserManager::sharedInstance()->user();
  if (!user) return;
  showAvatar(user->logo());
  userId_->setText(QString::number(user->uin()));
  userNameLabel_->setText(user->name().isEmpty() ? userId_->text() : user->name());
  alreadyUseLabel_->setText(CloudStorageNum(user->used_space(), 0).kmgStringForNumber(1, true) +
                            '/' +
                            CloudStorageNum(user->total_space(), 0).kmgStringForNumber(2, true));
  capacityProgress_->setProgress(storageProgress(user->used_space(), user->total_space()));
  loginTypeImageView_->setImage(loginTypeImage());
  setNeedsLayout();
}

void ToolBoxTableAccountCellView::showAvatar(const QString& logo) {
  platform::logInfo(kModuleAccount, QString("user avatar:（%1）").arg(logo));
  if (logo.size() > kLongestNonLogo) return avatarImageView_->setUrl(logo);
  const QString name = ZVUserManager::sharedInstance()->userLoginTypeLogo();
  avatarImageView_->setImage(name.isEmpty() ? avatarImageView_->loadingImage
                                            : ui::Image::named(name));
}

void ToolBoxTableAccountCellView::layout() {
  const double left = avatarImageView_->frame().right() + kMargin;
  const double room = std::max(width() - left - kMargin, 0.0);
  const double nameWidth =
      std::min(userNameLabel_->sizeThatFits({}).width(), room - kLoginTypeSide - 6);
  userNameLabel_->setFrame({left, 19, nameWidth, 26});
  loginTypeImageView_->setFrame({left + nameWidth + 6, 24, kLoginTypeSide, kLoginTypeSide});
  userId_->setFrame({left, 49, room * 0.4, 18});
  alreadyUseLabel_->setFrame({left + room * 0.4, 49, room * 0.6, 18});
  capacityProgress_->setFrame({left, 73, room, 4});
}

void ToolBoxTableAccountCellView::paint(QPainter& painter, const QRectF& rect) {
  const double y = rect.bottom() - 0.5;
  ui::drawHairline(painter, {rect.left(), y}, {rect.right(), y}, colors::pressedRow);
}

void ToolBoxTableAccountCellView::stateChanged() {
  setBackgroundColor(isHighlighted() ? colors::pressedRow : QColor(Qt::white));
}
