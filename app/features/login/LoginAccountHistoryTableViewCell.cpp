#include "app/features/login/LoginAccountHistoryTableViewCell.h"

#include "app/features/login/LoginControls.h"
#include "app/shared/images/TZImageView.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/drawing/ViewLines.h"
#include "platform/ui/view/Fonts.h"

namespace {

constexpr double kAvatarSize = 32;
constexpr double kTextLeftPadding = 60;
constexpr double kTextRightPadding = 32;

}  // namespace

LoginAccountHistoryTableViewCell::LoginAccountHistoryTableViewCell()
    : avatarImageView_(contentView()->add(std::make_shared<TZImageView>())) {
  const auto selected = std::make_shared<ui::View>();
  selected->setBackgroundColor(colors::pressedRow);
  setSelectedBackground(selected);
  addTopLineWithColor(*this, colors::faint);
  textLabel()->setFont(ui::systemFont(16));
  textLabel()->setTextColor(Qt::black);

  const ui::Image placeholder = ui::Image::named("user_avatar.png");
  avatarImageView_->fadeMode = TZImageFade::never;
  avatarImageView_->loadingImage = placeholder;
  avatarImageView_->failureImage = placeholder;
  avatarImageView_->setImage(placeholder);
  avatarImageView_->setCornerRadius(kAvatarSize / 2);
  avatarImageView_->setClips(true);

  const auto deleteButton = login::pictureButton("ico_login_delete.png", weakly([this] {
                                                   if (const auto action = deleteAction) action();
                                                 }));
  ui::Pin(contentView()->add(deleteButton)).size({18, 18}).right(15).centerY();
}

void LoginAccountHistoryTableViewCell::layout() {
  TableCell::layout();
  avatarImageView_->setFrame({15, (height() - kAvatarSize) / 2, kAvatarSize, kAvatarSize});
  textLabel()->setFrame(
      {kTextLeftPadding, 0, width() - kTextLeftPadding - kTextRightPadding, height()});
}
