#include "app/features/lock/SecuritySettingTableViewController.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/features/lock/password/ZVOpenSeparatePasswordViewController.h"
#include "app/features/lock/password/ZVSeparatePasswordManager.h"
#include "app/features/lock/password/ZVSeparatePasswordSettingViewController.h"
#include "app/features/lock/screen/ScreenLock.h"
#include "app/features/lock/screen/ZVScreenLockManageViewController.h"
#include "app/features/lock/screen/ZVScreenLockViewController.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/shared/screens/settings/SettingsCells.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/Log.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/pages/Steps.h"
#include "platform/ui/view/Fonts.h"

namespace {

constexpr auto kCell = "SettingsTableViewCellIdentifier";

template <class Page>
ui::PagePtr make() {
  return std::make_shared<Page>();
}

bool hasSeparatePassword() {
  return ZVSeparatePasswordManager::sharedManager()->separatePwdOpened();
}

struct Protection {
  const char* name;
  const char* footer;
  int64_t statCode;
  bool (*isOn)();
  ui::PagePtr (*turnOnPage)();
  ui::PagePtr (*managePage)();
};

/// One for each section.
constexpr Protection kProtections[] = {
    {"屏幕锁", "本地屏幕锁保护，不必担心手机上的资料被看到", 33023, lock::hasPin,
     make<ZVScreenLockViewController>, make<ZVScreenLockManageViewController>},
    {"独立密码", "每次登录帐号要求使用，即使KX号码被盗也可以保护您的隐私安全", 33024,
     hasSeparatePassword, make<ZVOpenSeparatePasswordViewController>,
     make<ZVSeparatePasswordSettingViewController>},
};
constexpr int kPasswordSection = 1;

}  // namespace

void SecuritySettingTableViewController::viewDidLoad() {
  TablePage::viewDidLoad();
  const std::pair<QString, QString> tips[] = {
      {kSeparatePasswordOpenSuccess, "独立密码开启成功"},
      {kSeparatePasswordCloseSuccess, "独立密码已关闭"},
      {kScreenLockIsOpenSuccess, "开启成功"},
      {kScreenLockIsCloseSuccess, "已关闭"},
  };
  for (const auto& [name, tip] : tips) {
    observer_.observe(name, [this, tip = tip](const auto&) { didChange(tip); });
  }
  observer_.observe(kSeparatePasswordSwitched, [this](const auto&) {
    // The new state is stored after the notification.
    platform::Queue::main().async(weakly([this] { tableView().reload(); }));
  });

  const bool isGabblo = ZVLoginManager::sharedInstance()->loginType() == ZVLoginType::gabblo;
  sectionCount_ = isGabblo ? kPasswordSection : std::size(kProtections);
  tableView().registerCell<SettingsTableViewCell>(kCell);
}

void SecuritySettingTableViewController::viewWillAppear(bool) {
  platform::logDebug(kModuleUI, "viewWillAppear");
  tableView().reload();
  ZVSeparatePasswordManager::sharedManager()->pwdQuery();
}

void SecuritySettingTableViewController::viewDidAppear(bool) {
  dealTips();
}

void SecuritySettingTableViewController::viewWillDisappear(bool) {
  platform::logDebug(kModuleUI, "viewWillDisappear");
}

void SecuritySettingTableViewController::didChange(const QString& tip) {
  tipsDescription_ = tip;
  tableView().reload();
  // The user has come back before the service answered.
  if (isVisible()) dealTips();
}

void SecuritySettingTableViewController::dealTips() {
  if (!tipsDescription_.isNull()) ZVMessageTip::success(std::exchange(tipsDescription_, {}));
}

ui::CellPtr SecuritySettingTableViewController::cellForRowAtIndexPath(ui::TableView& table,
                                                                      ui::IndexPath path) {
  const Protection& protection = kProtections[path.section];
  const bool isOn = protection.isOn();
  if (path.section == kPasswordSection && !isOn) ZVSeparatePasswordManager::resetWrongCounts();
  auto cell = table.dequeue<SettingsTableViewCell>(kCell);
  cell->nameLabel()->setText(protection.name);
  cell->showArrow();
  cell->valueLabel()->setText(isOn ? "已开启" : "未开启");
  return cell;
}

ui::ViewPtr SecuritySettingTableViewController::viewForFooterInSection(ui::TableView& table,
                                                                       int section) {
  auto footer = std::make_shared<ui::View>();
  const auto label = footer->add(
      std::make_shared<ui::Label>(kProtections[section].footer, ui::boldFont(13), colors::faint));
  label->setLines(2);
  const double width = table.width() - 30;
  label->setFrame({15, 9, width, label->sizeThatFits({width, 0}).height()});
  return footer;
}

void SecuritySettingTableViewController::didTapRow(ui::IndexPath path) {
  const Protection& protection = kProtections[path.section];
  reportTouch(protection.statCode);
  ui::push(*this, protection.isOn() ? protection.managePage() : protection.turnOnPage());
}
