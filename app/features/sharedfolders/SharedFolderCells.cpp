#include "app/features/sharedfolders/SharedFolderCells.h"

#include "app/common/items/CloudItems.h"
#include "app/common/text/ShortTexts.h"
#include "app/shared/views/Colors.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace {

QString sharerOf(const ListItem& item) {
  const auto dir = item.as<ZelvarDir>();
  const auto user = dir ? dir->owner() : item.as<ZelvarFile>()->uploader();
  return user ? user->name() : QString();
}

}  // namespace

void ZVShareDocGroupCell::setCurrentCellItem(const ListItem& item) {
  ZVBaseListCollectionViewCell::setCurrentCellItem(item);
  const auto entry = item.as<ZelvarItem>();
  if (!entry) return;
  const QString time = formatedShowTime(static_cast<double>(entry->mtime() / 1000));
  detailTextLabel()->setText(QString("%1   %2的共享").arg(time, sharerOf(item)));
}

void ZVShareDocGroupCell::showUserLogos() {
  const auto dir = currentCellItem().as<ZelvarDir>();
  if (!dir) return;
  showsUserLogos_ = true;
  iconView()->setHidden(true);
  const ShareAlbumRecentOpPtr operation = dir->recentOp();
  detailTextLabel()->setText(operation ? operation->desc() : QString());

  const QStringList logos = userListLogos(*dir);
  if (logos.isEmpty()) return;  // the icon stays
  imageView()->setAlpha(0);
  avatarView_ = contentView()->add(std::make_shared<ZVShareAvatarView>(int(logos.size())));
  avatarView_->setImageUrls(logos);
}

void ZVShareDocGroupCell::reloadThumbImageView() {
  if (!showsUserLogos_) return ZVBaseListCollectionViewCell::reloadThumbImageView();
  imageView()->setImage(ui::Image::named("ico_share_folder"));
}

void ZVShareDocGroupCell::prepareForReuse() {
  ZVBaseListCollectionViewCell::prepareForReuse();
  showsUserLogos_ = false;
  if (const auto avatars = std::exchange(avatarView_, nullptr)) avatars->removeFromParent();
  iconView()->setHidden(false);
  imageView()->setAlpha(1);
}

void ZVShareDocGroupCell::layout() {
  ZVBaseListCollectionViewCell::layout();
  if (avatarView_) avatarView_->setFrame(imageViewFrame());
}

ZVAddShareGroupCell::ZVAddShareGroupCell() {
  imageView()->setImage(ui::Image::named("addShareGroup@2x.png"));
  textLabel()->setTextColor(colors::link);
  iconView()->setHidden(true);
}
