#include "app/features/settings/pages/SettingsTableViewController.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/device/DeviceEx.h"
#include "app/common/device/ZVUtil.h"
#include "app/features/settings/debug/TZDebugViewController.h"
#include "app/features/settings/pages/AboutTableViewController.h"
#include "app/features/settings/pages/HelpWebViewController.h"
#include "app/features/settings/pages/InviteFriendsTableViewController.h"
#include "app/features/settings/pages/ZVBackupSettingViewController.h"
#include "app/features/settings/pages/ZVSettingFeedbackViewController.h"
#include "app/routes/Routes.h"
#include "app/routes/Security.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/shared/screens/settings/SettingsCells.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/events/Relaunch.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/Question.h"
#include "platform/ui/pages/Steps.h"

using Name = ZVSettingName;

namespace {

constexpr double kSettingRowHeight = 48;
constexpr double kResetDelaySeconds = 0.1;

std::shared_ptr<ZVSettingItem> settingRow(Name name) {
  return std::make_shared<ZVSettingItem>(name);
}

template <class Page>
std::shared_ptr<ZVSettingItem> rowTo(Name name) {
  const auto item = settingRow(name);
  item->setTarget([] { return std::make_shared<Page>(); });
  return item;
}

std::vector<ZVSettingSectionItem> makeSections() {
  const auto help = device::isIPad() ? rowTo<ZVSettingFeedbackViewController>(Name::help)
                                     : rowTo<HelpWebViewController>(Name::help);
  std::vector<ZVSettingSectionItem> sections;
  const auto add = [&](ZVSettingSectionItem::Items rows) {
    sections.emplace_back(QString(), rows);
  };
  add({rowTo<ZVBackupSettingViewController>(Name::backup), settingRow(Name::security)});
  add({rowTo<InviteFriendsTableViewController>(Name::invite),
       rowTo<AboutTableViewController>(Name::about), help});
  add({settingRow(Name::clearCache), settingRow(Name::restore)});
  add({settingRow(Name::logOut)});
  if (ZVUtil::isInternalBuild()) add({rowTo<TZDebugViewController>(Name::debug)});
  return sections;
}

/// The indicator ends with the work, whether or not the page is still there.
void clearCache() {
  ZVMessageTip::loading();
  platform::Queue::global().async([] {
    CloudSettingManager::sharedManager()->clearFileCache();
    ZVMessageTip::hide(true);
  });
}

void resetAndRelaunch() {
  ZVMessageTip::loading({}, false);
  platform::Queue::main().after(kResetDelaySeconds, [] {
    CloudSettingManager::sharedManager()->resetApp(platform::requestRelaunch);
  });
}

void logOut() {
  ZVLoginManager::sharedInstance()->logoutWithTips();
}

}  // namespace

SettingsTableViewController::SettingsTableViewController()
    : TablePage("设置", ui::TableStyle::grouped), sectionItems_(makeSections()) {}

void SettingsTableViewController::viewDidLoad() {
  TablePage::viewDidLoad();
  tableView().setRowHeight(kSettingRowHeight);
  observer_.observe(kCloudSettingOfflineFileSizeChanged,
                    [this](const auto&) { tableView().reload(); });
}

const ZVSettingItem& SettingsTableViewController::itemAt(ui::IndexPath path) const {
  return *sectionItems_[path.section].settingItems()[path.item];
}

int SettingsTableViewController::numberOfSections(ui::TableView&) {
  return static_cast<int>(sectionItems_.size());
}

int SettingsTableViewController::numberOfRowsInSection(ui::TableView&, int section) {
  return static_cast<int>(sectionItems_[section].settingItems().size());
}

ui::CellPtr SettingsTableViewController::cellForRowAtIndexPath(ui::TableView&, ui::IndexPath path) {
  const ZVSettingItem& item = itemAt(path);
  if (item.type() == ZVSettingType::action) {
    const auto cell = dequeue<SettingLogOutTableViewCell>();
    cell->nameLabel()->setText(item.title());
    return cell;
  }
  const auto cell = dequeue<SettingsTableViewCell>();
  cell->nameLabel()->setText(item.title());
  if (item.type() == ZVSettingType::value) {
    cell->valueLabel()->setText(item.subTitle());
  } else {
    cell->showArrow();
  }
  return cell;
}

void SettingsTableViewController::didTapRow(ui::IndexPath path) {
  const ZVSettingItem& item = itemAt(path);
  platform::logDebug(kModuleUI, "点击" + item.title());
  if (item.statCode()) reportTouch(*item.statCode());
  if (item.disabled()) return;
  if (const ui::PagePtr page = item.targetViewController()) return ui::push(*this, page);
  switch (item.name()) {
    case Name::security:
      return routes::open(*this, route::Security{});
    case Name::clearCache:
      return ui::Question{.title = "清空Zelvar本地缓存数据(包括图片缓存和已下载文件)",
                          .form = device::isIPad() ? ui::Question::alert : ui::Question::sheet}
          .ask(clearCache, this);
    case Name::restore:
      return ui::Question{.message = "是否要重置Zelvar本地数据库并重启应用"}.ask(resetAndRelaunch,
                                                                                 this);
    case Name::logOut:
      return ui::Question{.message = "确定注销当前帐号？"}.ask(logOut, this);
    default:
      return;
  }
}
