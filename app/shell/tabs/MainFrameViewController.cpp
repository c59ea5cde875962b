#include "app/shell/tabs/MainFrameViewController.h"

#include <algorithm>

#include "app/common/LogModules.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/routes/BackupSettings.h"
#include "app/routes/Routes.h"
#include "app/routes/TabPage.h"
#include "app/services/account/CloudSettingManager.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/shared/views/bars/ZVCustomNavigationBar.h"
#include "app/shell/ShownPage.h"
#include "app/shell/ZVLaunchingManager.h"
#include "app/shell/tabs/BackupGuideView.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/text/Url.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/TopPage.h"
#include "platform/ui/view/Pictures.h"

using shell::Tab;

namespace {

const QString kLastTabKey = "LastSelectedTabIndex_v3";
const QString kBackupGuideKey = "SystemBackupGuideV37";

struct TabLook {
  QString title;
  QString picture;
  int64_t tapCode;
};

const TabLook& lookOf(Tab tab) {
  static const std::map<Tab, TabLook> kLooks{
      {Tab::recent, {"最近", "tab_ic_recent", 30001}},
      {Tab::files, {"文件", "tab_ic_file", 31001}},
      {Tab::photos, {"照片", "tab_ic_photo", 32001}},
      {Tab::me, {"我", "tab_ic_my", 33001}},
  };
  return kLooks.at(tab);
}

ui::PagePtr makeTab(const TabLook& look, ui::PagePtr root) {
  const auto stack = std::make_shared<ui::NavigationController>(
      std::move(root), std::make_shared<ZVCustomNavigationBar>());
  stack->tabBarItem()->setTitle(look.title);
  stack->tabBarItem()->setImage(ui::namedPicture(look.picture));
  stack->tabBarItem()->setSelectedImage(ui::namedPicture(look.picture + "_selected"));
  return stack;
}

}  // namespace

void MainFrameViewController::viewDidLoad() {
  TabBarController::viewDidLoad();
  platform::logInfo(kModuleUI, "MainFrameViewController viewDidLoad");
  view()->setBackgroundColor(Qt::white);
  setDelegate(this);
  addTabs();
  observeRedDots();
}

void MainFrameViewController::addTabs() {
  std::vector<ui::PagePtr> pages;
  for (const auto& [tab, make] : shell::features().tabs) {
    tabs_.push_back(tab);
    pages.push_back(makeTab(lookOf(tab), make()));
  }
  setPages(std::move(pages));
  select(static_cast<Tab>(CloudUserDefaultsUtils::integerForKey(kLastTabKey)));
}

void MainFrameViewController::observeRedDots() {
  for (const shell::RedDot& dot : shell::features().redDots) {
    observer_.observe(dot.notification, [this](const auto&) { updateRedDot(); });
  }
  updateRedDot();
}

void MainFrameViewController::updateRedDot() {
  const int index = indexOf(Tab::me);
  const auto& dots = shell::features().redDots;
  const auto isOn = [](const shell::RedDot& dot) { return dot.isOn(); };
  if (index >= 0) setDot(index, std::ranges::any_of(dots, isOn));
}

void MainFrameViewController::viewDidAppear(bool animated) {
  TabBarController::viewDidAppear(animated);
  showBackupGuide();
  ZVLaunchingManager::sharedInstance()->mainVcDidAppear();
}

// ---- Tabs.

int MainFrameViewController::indexOf(Tab tab) const {
  const auto found = std::ranges::find(tabs_, tab);
  return found == tabs_.end() ? -1 : static_cast<int>(found - tabs_.begin());
}

ui::NavigationController* MainFrameViewController::selectedStack() const {
  return static_cast<ui::NavigationController*>(selectedPage());
}

void MainFrameViewController::setSelectedIndex(int index) {
  if (index < 0 || index >= std::ssize(tabs_)) return;
  TabBarController::setSelectedIndex(index);
  CloudUserDefaultsUtils::setInteger(static_cast<int>(tabs_[index]), kLastTabKey);
}

bool MainFrameViewController::shouldSelectTab(ui::TabBarController&, int index) {
  if (index != selectedIndex()) {
    reportTouch(lookOf(tabs_[index]).tapCode);
  } else if (auto* const page = dynamic_cast<TabPage*>(selectedStack()->topPage())) {
    page->tabBarControllerDidAgainSelected();
  }
  return true;
}

shell::LinkTarget MainFrameViewController::performAction(const QVariantMap& params) {
  const QString path = params.value(kZVOpenUrlKey).value<platform::Url>().path();
  auto* const frame = dynamic_cast<MainFrameViewController*>(shell::rootViewController());
  if (frame && path.section('/', 1, 1) == "recentfeeds") frame->showRecentFeeds();
  return {.isDone = true};
}

void MainFrameViewController::showRecentFeeds() {
  if (indexOf(Tab::recent) < 0) return;
  select(Tab::recent);
  ui::NavigationController& stack = *selectedStack();
  if (auto* const above = ui::presentedOver(*stack.topPage())) above->presenting()->dismiss(false);
  stack.popToRoot(false);
  if (auto* const page = dynamic_cast<TabPage*>(stack.topPage())) page->showNewest();
}

void MainFrameViewController::showBackupGuide() {
  if (CloudUserDefaultsUtils::boolForUserKey(kBackupGuideKey)) return;
  CloudUserDefaultsUtils::setUserBool(true, kBackupGuideKey);
  CloudSettingManager& settings = *CloudSettingManager::sharedManager();
  if (!settings.isAutoBackup()) return;

  // The guide invites the user to switch it on again, with the new options.
  settings.setBackupAssetType(0);
  settings.setCompressVideoBackup(true);
  settings.setBackupEnableWhenLowBattery(false);
  settings.setIntelligentFilter(false);
  view()->add(std::make_shared<BackupGuideView>(view()->bounds(), weakly([this] {
                                                  routes::open(*shell::lastPushedViewController(),
                                                               route::BackupSettings{});
                                                })));
}
