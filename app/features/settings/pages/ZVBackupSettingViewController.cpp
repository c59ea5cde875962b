#include "app/features/settings/pages/ZVBackupSettingViewController.h"

#include "app/common/LogModules.h"
#include "app/services/local/ZVAlbumsManager.h"
#include "app/shared/picker/UploadAlbumAuthorizationViewController.h"
#include "platform/foundation/Log.h"

using Name = ZVSettingName;

namespace {

constexpr double kHeaderHeight = 34;
constexpr double kBackupRowHeight = 54;
constexpr double kSwitchSeconds = 0.15;

std::shared_ptr<ZVSettingItem> backupRow(Name name, bool isEnabled = true) {
  const auto item = std::make_shared<ZVBackupSettingItem>(name);
  item->setDisabled(!isEnabled);
  return item;
}

}  // namespace

ZVBackupSettingViewController::ZVBackupSettingViewController()
    : TablePage("备份设置", ui::TableStyle::plain) {}

void ZVBackupSettingViewController::viewDidLoad() {
  buildRows();
  TablePage::viewDidLoad();
  tableView().setRowHeight(kBackupRowHeight);
  if (!ZVAlbumsManager::albumLibraryAccessible()) {
    UploadAlbumAuthorizationViewController::showOver(*this);
  }
}

void ZVBackupSettingViewController::buildRows() {
  const bool photos = ZVBackupSettingItem(Name::backupPhotos).isSelected();
  const bool videos = ZVBackupSettingItem(Name::backupVideos).isSelected();
  settingSectionItems_ = {
      {"自动备份设置",
       {backupRow(Name::backupPhotos), backupRow(Name::backupVideos),
        backupRow(Name::wifiOnly, photos || videos), backupRow(Name::intelligentFilter, photos),
        backupRow(Name::pauseOnLowBattery, photos || videos)}},
      {"备份视频清晰度",
       {backupRow(Name::compressedVideo, videos), backupRow(Name::originalVideo, videos)}},
  };
}

ZVBackupSettingItem& ZVBackupSettingViewController::itemAt(ui::IndexPath path) const {
  return static_cast<ZVBackupSettingItem&>(
      *settingSectionItems_[path.section].settingItems()[path.item]);
}

void ZVBackupSettingViewController::settingListCellDidPressed(ZVSettingListCell& cell) {
  if (!cell.indexPath().isValid()) return;
  ZVBackupSettingItem& item = itemAt(cell.indexPath());
  if (item.name() == Name::backupPhotos) {
    platform::logDebug(kModuleGalleryBackup,
                       QString("SET AUTOBACKUP : ") + (item.isSelected() ? "YES" : "NO"));
  }
  const bool isSwitch = item.type() == ZVSettingType::toggle;
  if (isSwitch || !item.isSelected()) item.setSelected(!item.isSelected());
  buildRows();
  // A switch finishes its movement first.
  reloadTimer_.once(isSwitch ? kSwitchSeconds : 0, [this] { tableView().reload(); });
}

int ZVBackupSettingViewController::numberOfSections(ui::TableView&) {
  return static_cast<int>(settingSectionItems_.size());
}

int ZVBackupSettingViewController::numberOfRowsInSection(ui::TableView&, int section) {
  return static_cast<int>(settingSectionItems_[section].settingItems().size());
}

ui::CellPtr ZVBackupSettingViewController::cellForRowAtIndexPath(ui::TableView&,
                                                                 ui::IndexPath path) {
  const auto cell = dequeue<ZVSettingListCell>();
  cell->setupWithItem(itemAt(path));
  cell->setDelegate(this);
  return cell;
}

ui::ViewPtr ZVBackupSettingViewController::viewForHeaderInSection(ui::TableView&, int section) {
  return settingSectionItems_[section].sectionHeaderView();
}

std::optional<double> ZVBackupSettingViewController::heightForHeaderInSection(ui::TableView&, int) {
  return kHeaderHeight;
}
