#include "app/features/settings/rows/ZVSettingListCell.h"
#include "app/features/settings/rows/ZVSettingSectionItem.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/shared/screens/settings/ZVSettingBaseViewController.h"
#include "app/testing/AppTest.h"
#include "platform/ui/lists/TableView.h"

namespace {

using enum ZVSettingName;

CloudSettingManager& settings() {
  return *CloudSettingManager::sharedManager();
}

/// All backup rows; a pressed one is flipped.
class BackupRows final : public ZVSettingBaseViewController,
                         public ui::TableDataSource,
                         public ui::TableDelegate,
                         public ZVSettingListCellDelegate {
 public:
  explicit BackupRows(bool disabled = false) {
    for (const auto name : {backupPhotos, backupVideos, wifiOnly, intelligentFilter,
                            pauseOnLowBattery, compressedVideo, originalVideo}) {
      items_.emplace_back(name).setDisabled(disabled);
    }
  }
  void viewDidLoad() override {
    ZVSettingBaseViewController::viewDidLoad();
    const auto table =
        view()->add(std::make_shared<ui::TableView>(ui::TableStyle::grouped, view()->bounds()));
    table->registerCell<ZVSettingListCell>("row");
    table->setRowHeight(50);
    table->setDataSource(this);
    table->setDelegate(this);
  }
  int numberOfRowsInSection(ui::TableView&, int) override {
    return static_cast<int>(items_.size());
  }
  std::optional<double> heightForHeaderInSection(ui::TableView&, int) override { return 36; }
  ui::ViewPtr viewForHeaderInSection(ui::TableView&, int) override {
    return section_.sectionHeaderView();
  }
  ui::CellPtr cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override {
    const auto cell = table.dequeue<ZVSettingListCell>("row");
    cell->setDelegate(this);
    cell->setupWithItem(items_[path.item]);
    return cell;
  }
  void settingListCellDidPressed(ZVSettingListCell& cell) override {
    ZVBackupSettingItem& item = items_[cell.indexPath().item];
    item.setSelected(!item.isSelected());
    cell.setChecked(item.isSelected());
    ++presses;
  }

  int presses = 0;

 private:
  std::vector<ZVBackupSettingItem> items_;
  ZVSettingSectionItem section_{"自动备份", {}};
};

struct SettingRows : app::testing::AppTest {
  void flipSwitch(const QString& title) {
    driver.tap(QPointF(335, driver.frameOf(title).center().y()));
  }
  int64_t assetType() {
    return phone.get([] { return settings().backupAssetType(); });
  }
};

TEST_F(SettingRows, PhotosAndVideosKeepEachOthersBit) {
  phone.show<BackupRows>();
  flipSwitch("自动备份照片");
  EXPECT_EQ(assetType(), 1);
  flipSwitch("自动备份视频");
  EXPECT_EQ(assetType(), 3);
  phone.screenshot("setting-rows");
  phone.restart();
  phone.show<BackupRows>();
  flipSwitch("自动备份照片");
  EXPECT_EQ(assetType(), 2);
}

TEST_F(SettingRows, SomeRowsStandForTheNegationOfTheirSetting) {
  const struct {
    ZVSettingName name;
    bool (CloudSettingManager::*setting)() const;
    bool isNegated;
  } cases[] = {{wifiOnly, &CloudSettingManager::autoBackupAllNet, true},
               {intelligentFilter, &CloudSettingManager::intelligentFilter, false},
               {pauseOnLowBattery, &CloudSettingManager::backupEnableWhenLowBattery, true},
               {compressedVideo, &CloudSettingManager::compressVideoBackup, false},
               {originalVideo, &CloudSettingManager::compressVideoBackup, true}};
  phone.run([&] {
    for (const auto& each : cases) {
      for (const bool selected : {true, false}) {
        ZVBackupSettingItem(each.name).setSelected(selected);
        EXPECT_EQ((settings().*each.setting)(), selected != each.isNegated);
        EXPECT_EQ(ZVBackupSettingItem(each.name).isSelected(), selected);
      }
    }
  });
}

TEST_F(SettingRows, OnlyEnabledSwitchesAndOptionsReact) {
  for (const bool disabled : {false, true}) {
    const auto& page = phone.show<BackupRows>(disabled);
    driver.tap("自动备份照片");  // beside its switch
    flipSwitch("自动备份视频");
    driver.tap("高清");
    EXPECT_EQ(page.presses, disabled ? 0 : 2);
  }
  phone.screenshot("setting-rows-disabled");
}

}  // namespace
