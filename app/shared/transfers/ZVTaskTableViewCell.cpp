#include "app/shared/transfers/ZVTaskTableViewCell.h"

#include "app/common/NotificationNames.h"
#include "app/common/device/CloudDeviceManager.h"
#include "app/common/files/ZVFileUtils.h"
#include "app/services/backup/engine/ZVAlbumBackupManager.h"
#include "app/shared/images/ItemPictures.h"
#include "app/shared/images/TZImageView.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/messages/CircleProgressView.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Screen.h"
#include "sdk/cloud/model/ZelvarFile.h"

using transfers::RowContent;

namespace {

constexpr double kMargin = 15;
constexpr double kIconSide = 40;
constexpr double kTextLeft = 2 * kMargin + kIconSide;
constexpr double kButtonWidth = 57;
/// Around the button's picture.
constexpr double kRingSide = 33;
constexpr int kThumbnailSize = 256;
/// What moves posts its progress; this is for what has come to a halt.
constexpr double kLookAgainSeconds = 3.5;

void setImages(ui::Button& button, RowContent::Button kind) {
  if (kind == RowContent::Button::done) {
    button.setImage(ui::Image::named("ic_done.png"));
    return button.setImage({}, ui::ButtonState::highlighted);
  }
  const QString name = kind == RowContent::Button::pause ? "ic_pause" : "ic_play";
  button.setImage(ui::Image::named(name + ".png"));
  button.setImage(ui::Image::named(name + "_pressed.png"), ui::ButtonState::highlighted);
}

}  // namespace

ZVTaskTableViewCell::ZVTaskTableViewCell()
    : TableCell(ui::TableCellStyle::subtitle),
      headImageView_(
          contentView()->add(std::make_shared<TZImageView>(QRectF(0, 0, kIconSide, kIconSide)))),
      prefixIcon_(contentView()->add(std::make_shared<ui::ImageView>())),
      exSpeedLabel_(contentView()->add(
          std::make_shared<ui::Label>(QString(), ui::systemFont(12), QColor(48, 145, 242)))),
      stateButton_(contentView()->add(std::make_shared<ui::Button>())),
      ring_(stateButton_->add(
          std::make_shared<CircleProgressView>(QRectF(0, 0, kRingSide, kRingSide)))) {
  setSeparatorInset(kTextLeft);
  headImageView_->setClips(true);
  textLabel()->setTruncation(ui::Truncation::middle);
  detailLabel()->setTruncation(ui::Truncation::middle);
  ring_->setStrokeWidth(1 + ui::Screen::main().pixel());
  ring_->setStrokeColor(QColor(55, 149, 245));
  ring_->setTrackColor(Qt::transparent);
  ring_->setShowPercentSign(false);
  ring_->setTakesTouches(false);
  stateButton_->onTap(weakly([this](ui::Control&) {
    if (const auto action = accessoryButtonAction) action();
  }));
  for (const QString& name :
       {kCloudTaskStatusChangedNotification, kCloudTaskProgressChangedNotification}) {
    observer_.observe(name, [this](const platform::Notification& note) { taskChanged(note); });
  }
  // What waits says whether it is for the network.
  observer_.observe(kCloudNetworkStatusChange, [this](const auto&) { updateTaskDetail(); });
}

void ZVTaskTableViewCell::setCurrentCellItem(const ZVTaskInfoPtr& task) {
  task_ = task;
  updateIconImage(*task);
  show(transfers::rowOf(*task));
}

void ZVTaskTableViewCell::setBackupAssetItem(const ZVBackupAssetItemPtr& item,
                                             const ListItem& shown) {
  backupAssetItem_ = item;
  if (const auto asset = shown.as<ZVAssetInfo>()) {
    setImageWithZVAssetInfo(*headImageView_, *asset);
  } else if (const auto file = shown.as<ZelvarFile>()) {
    setImageWithZelvarItem(*headImageView_, *file, kThumbnailSize, false);
  }
  updateTaskDetail();
}

void ZVTaskTableViewCell::showBackupSummary() {
  const auto backup = ZVAlbumBackupManager::sharedInstance();
  const auto task = backup->backupingTaskInfo();
  const ZVAssetInfoPtr photo = task ? task->assetInfo() : nullptr;
  const bool goesOn = photo || backup->getStatus() == ZVAlbumBackupManager::Status::backingUp;
  if (!std::exchange(showsBackup_, true) || !goesOn) {
    headImageView_->setImage(ui::Image::named("small_ico_folder_backup"));
  }
  if (photo) {
    // Small photos go faster than their pictures are read: the one before stays until then.
    if (const ui::Image& shown = headImageView_->image()) headImageView_->loadingImage = shown;
    setImageWithZVAssetInfo(*headImageView_, *photo);
  }
  show(transfers::backupSummaryRow());
}

void ZVTaskTableViewCell::showFilteredPhotos(const transfers::FilteredCounts& counts) {
  headImageView_->setImage(ui::Image::named("small_ico_folder_filter"));
  show({.name =
            QString("共过滤截图%1张,低质量图%2张").arg(counts.screenshots).arg(counts.lowQuality)});
}

void ZVTaskTableViewCell::updateTaskDetail() {
  if (task_) show(transfers::rowOf(*task_));
  if (backupAssetItem_) show(transfers::rowOf(*backupAssetItem_));
  if (showsBackup_) show(transfers::backupSummaryRow());
}

/// The texts tell the progress.
size_t ZVTaskTableViewCell::itemHash() const {
  if (task_) return task_->hash();
  if (backupAssetItem_) return backupAssetItem_->hash();
  return showsBackup_ ? 1 : TableCell::itemHash();
}

void ZVTaskTableViewCell::prepareForReuse() {
  TableCell::prepareForReuse();
  task_ = nullptr;
  backupAssetItem_ = nullptr;
  showsBackup_ = false;
  headImageView_->loadingImage = {};
  accessoryButtonAction = {};
}

void ZVTaskTableViewCell::taskChanged(const platform::Notification& notification) {
  const auto changed = notification.object.as<ZVTaskInfo>();
  if (task_ && changed && task_->isEqual(*changed)) show(transfers::rowOf(*changed));
}

void ZVTaskTableViewCell::updateIconImage(const ZVTaskInfo& task) {
  const ZelvarFilePtr file = task.file();
  const auto* const upload = dynamic_cast<const ZVUploadTaskInfo*>(&task);
  const bool isInCloud = file && (!upload || task.status() == ZVTaskStatus::finished);
  // The saved thumbnail outlives the photo, which the user may have deleted since.
  const ui::Image saved = upload && isInCloud ? thumbWithSize(*file, kThumbnailSize) : ui::Image();
  if (saved) {
    headImageView_->setImage(saved);
  } else if (upload && upload->assetInfo()) {
    setImageWithZVAssetInfo(*headImageView_, *upload->assetInfo());
  } else if (isInCloud && !file->thumbUrl().startsWith('/')) {  // an upload's may be its local path
    setImageWithZelvarItem(*headImageView_, *file, kThumbnailSize, false);
  } else {
    headImageView_->setImage(ZVFileUtils::getFileIcon(task.fileName(), kThumbnailSize));
  }
}

void ZVTaskTableViewCell::show(const RowContent& row) {
  const QFont& font = textLabel()->font();
  textLabel()->setRuns(
      {{row.name, font, textLabel()->textColor()}, {row.nameSuffix, font, colors::error}});
  detailLabel()->setText(row.detail);
  detailLabel()->setTextColor(row.detailColor);
  prefixIcon_->setImage(row.prefixIcon.isEmpty() ? ui::Image() : ui::Image::named(row.prefixIcon));
  exSpeedLabel_->setText(row.exSpeed);
  stateButton_->setHidden(row.button == RowContent::Button::none);
  setImages(*stateButton_, row.button);
  ring_->setHidden(!row.progress);
  ring_->setProgress(row.progress.value_or(0));
  setNeedsLayout();
  calls_.cancel("look again");
  if (row.progress) calls_.later("look again", kLookAgainSeconds, [this] { updateTaskDetail(); });
}

void ZVTaskTableViewCell::layout() {
  TableCell::layout();
  const QSizeF area = contentView()->size();
  headImageView_->setFrame(QRectF(kMargin, (area.height() - kIconSide) / 2, kIconSide, kIconSide));
  stateButton_->setFrame(QRectF(area.width() - kButtonWidth, 1, kButtonWidth, area.height() - 2));
  ring_->setCenter(stateButton_->bounds().center());

  const double right = area.width() - (stateButton_->isHidden() ? kMargin : kButtonWidth);
  const auto place = [](ui::View& view, double left, double end, const QRectF& line) {
    view.setFrame(QRectF(left, line.top(), std::max(end - left, 0.0), line.height()));
  };
  place(*textLabel(), kTextLeft, right, textLabel()->frame());

  const QRectF line = detailLabel()->frame();
  const QSizeF icon = prefixIcon_->image() ? prefixIcon_->image().size() : QSizeF(0, 0);
  prefixIcon_->setFrame(QRectF(QPointF(kTextLeft, line.center().y() - icon.height() / 2), icon));
  const double speedLeft = right - exSpeedLabel_->sizeThatFits({}).width();
  place(*exSpeedLabel_, speedLeft, right, line);
  place(*detailLabel(), kTextLeft + (icon.isEmpty() ? 0 : icon.width() + 5), speedLeft, line);
}
