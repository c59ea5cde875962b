#include "app/features/files/music/MusicCells.h"

#include "app/common/text/ShortTexts.h"
#include "app/features/files/music/MusicGroup.h"
#include "app/shared/images/ItemPictures.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "platform/ui/view/Fonts.h"

namespace {

QString songCount(const MusicGroup& group) {
  return QString("%1首歌曲").arg(group.songs().size());
}

QString detailOf(const ZelvarFile& song) {
  const QString time = formatedShowTime(static_cast<double>(song.mtime() / 1000));
  const QString size = formatFileSize(static_cast<int64_t>(song.size()));
  return QString("%1  %2 %3").arg(time, size, MusicGroup::singerOf(song)).trimmed();
}

QString detailOf(const MusicGroup& group) {
  return ((group.isAlbum() ? group.singer() : QString()) + ' ' + songCount(group)).trimmed();
}

/// False when the cell shows no group.
bool showGroupPicture(ZVCollectionViewCell& cell) {
  const auto group = cell.currentCellItem().as<MusicGroup>();
  if (!group) return false;
  if (group->pictureUrl().isEmpty()) {
    cell.imageView()->setImage(
        ui::Image::named(group->isAlbum() ? "cd_default" : "singer_default"));
    return true;
  }
  ZelvarFile picture;
  picture.setThumbUrl(group->pictureUrl());
  setImageWithZelvarFile(*cell.imageView(), picture, cell.sizeMode());
  return true;
}

}  // namespace

// --- Rows ---

ZVAlbumListCollectionViewCell::ZVAlbumListCollectionViewCell()
    : maskImageView_(contentView()->add(
          std::make_shared<ui::ImageView>(autoResizableImage(ui::Image::named("mask_listview"))))) {
}

void ZVAlbumListCollectionViewCell::setCurrentCellItem(const ListItem& item) {
  ZVBaseListCollectionViewCell::setCurrentCellItem(item);
  const auto group = item.as<MusicGroup>();
  maskImageView_->setHidden(!group || group->isAlbum());
  if (group) detailTextLabel()->setText(detailOf(*group));
  if (const auto song = item.as<ZelvarFile>()) detailTextLabel()->setText(detailOf(*song));
}

void ZVAlbumListCollectionViewCell::setEditing(bool editing, bool animated,
                                               ui::Finished completion) {
  ZVBaseListCollectionViewCell::setEditing(editing, animated, std::move(completion));
  if (currentCellItem().as<MusicGroup>()) iconView()->setHidden(true);
}

void ZVAlbumListCollectionViewCell::reloadThumbImageView() {
  if (!showGroupPicture(*this)) ZVBaseListCollectionViewCell::reloadThumbImageView();
}

void ZVAlbumListCollectionViewCell::layout() {
  ZVBaseListCollectionViewCell::layout();
  maskImageView_->setFrame(imageViewFrame());
}

// --- Tiles ---

ZVAlbumGridCollectionViewCell::ZVAlbumGridCollectionViewCell()
    : detailLabel_(contentView()->add(
          std::make_shared<ui::Label>(QString(), ui::systemFont(12), colors::detail))) {
  detailLabel_->setTruncation(ui::Truncation::middle);
}

void ZVAlbumGridCollectionViewCell::setCurrentCellItem(const ListItem& item) {
  ZVBaseTypeCell::setCurrentCellItem(item);
  const auto group = item.as<MusicGroup>();
  const bool isAlbum = group && group->isAlbum();
  for (const auto& label : {textLabel(), detailLabel_}) {
    label->setAlignment(isAlbum ? Qt::AlignLeft : Qt::AlignHCenter);
  }
  maskImageView()->setImage(autoResizableImage(
      ui::Image::named(group && !isAlbum ? "mask_thumbnails" : "dir_grid_photo")));
  setBottomMargin(kDirectoryFileGridBottomHeight + (group ? kDetailHeight : 0));
  detailLabel_->setHidden(!group);
  if (!group) return;
  smallIconImageView()->setHidden(true);
  detailLabel_->setText(isAlbum ? group->singer() : songCount(*group));
  timeView()->textLabel()->setText(QString("%1首").arg(group->songs().size()));
  timeView()->setHidden(!isAlbum);
}

void ZVAlbumGridCollectionViewCell::reloadThumbImageView() {
  if (!showGroupPicture(*this)) ZVBaseTypeCell::reloadThumbImageView();
}

void ZVAlbumGridCollectionViewCell::layout() {
  ZVBaseTypeCell::layout();
  if (detailLabel_->isHidden()) return;
  textLabel()->setFrame(textLabel()->frame().translated(0, -kDetailHeight));
  detailLabel_->setFrame(QRectF(0, height() - kDetailHeight, width(), kDetailHeight));
}
