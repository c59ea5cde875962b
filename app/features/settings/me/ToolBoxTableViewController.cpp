#include "app/features/settings/me/ToolBoxTableViewController.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/device/DeviceEx.h"
#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/common/settings/ConfigKeys.h"
#include "app/common/text/Links.h"
#include "app/features/settings/ZVFavouriteViewController.h"
#include "app/features/settings/bin/ZVRecycleBinManager.h"
#include "app/features/settings/bin/ZVRecyclebinViewController.h"
#include "app/features/settings/me/AdvertiseInfo.h"
#include "app/features/settings/me/CyclingBanner.h"
#include "app/features/settings/me/ToolBoxNormalTableViewCell.h"
#include "app/features/settings/me/ToolBoxTableAccountCellView.h"
#include "app/features/settings/pages/ActivityWebViewController.h"
#include "app/features/settings/pages/SettingsTableViewController.h"
#include "app/routes/Clipboard.h"
#include "app/routes/Link.h"
#include "app/routes/Routes.h"
#include "app/routes/SharedFolders.h"
#include "app/services/account/ZVConfigManager.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/services/notices/ZVActivityManager.h"
#include "app/shared/screens/web/WebViewController.h"
#include "app/shared/share/ZVShareDocGroupsManager.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/Log.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/pages/Steps.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/ImageView.h"

using Defaults = CloudUserDefaultsUtils;
using Cell = ToolBoxNormalTableViewCell;

namespace {

const QString kContactsGuideShownKey = "__kEnterDOZozWebKey___";
constexpr double kToolRowHeight = 50;
constexpr double kButtonSide = 28;
constexpr double kDotSide = 10;

/// With a title of its own: the page would show its address until it is loaded.
void pushWebPage(ui::ViewController& from, const QString& title, const QString& url) {
  const auto page = std::make_shared<WebViewController>();
  page->defaultTitle = title;
  page->setLoadedURL(URLWithUTF8String(url));
  ui::push(from, page);
}

}  // namespace

ToolBoxTableViewController::ToolBoxTableViewController()
    : TablePage("我", ui::TableStyle::grouped) {}

void ToolBoxTableViewController::viewDidLoad() {
  setUpTableViewData();
  TablePage::viewDidLoad();
  accountCellView_ = std::make_shared<ToolBoxTableAccountCellView>();
  tableView().setBackgroundColor(ui::rgb(0xF9F9F9));
  tableView().setRowHeight(kToolRowHeight);
  tableView().setHeaderView(accountCellView_);
  setUpActivityButton();
  // After a first sign-in the configuration may come later than this tab, whatever is shown then.
  configObserver_.observe(kZVCloudConfigDidChangeNotification, [this](const auto&) {
    setUpTableViewData();
    tableView().reload();
  });
}

/// Nothing else is observed while the tab is hidden, so all is read anew.
void ToolBoxTableViewController::viewWillAppear(bool) {
  platform::logDebug(kModuleUI, "viewWillAppear");
  tableView().reload();
  accountCellView_->setUpAccountInfoView();
  activityButton_->setHidden(ZVConfigManager::sharedInstance()->hideActivity());
  redDotView_->setHidden(!Defaults::boolForUserKey(kUserDefaultsActivityRedDotKey));
  observeNotification();

  platform::logInfo(kModuleAccount, "refreshUserInfo");
  ZVUserManager::sharedInstance()->refreshUserInfoWithCompletion();
  checkRecycleBinOverDueNum();
  ZVLoginManager::sharedInstance()->refreshLoginTicketWithCompletionHandler(
      weakly([this](const QByteArray&, const platform::Error&) { isStWebRefreshed_ = true; }));
}

void ToolBoxTableViewController::viewWillDisappear(bool) {
  platform::logDebug(kModuleUI, "viewWillDisappear");
  observer_.removeAll();
}

void ToolBoxTableViewController::observeNotification() {
  const auto observe = [this](const QString& name, auto handler) {
    observer_.observe(name, handler);
  };
  observer_.removeAll();
  observe(kZVUserInfoRefreshNotification,
          [this](const auto&) { accountCellView_->setUpAccountInfoView(); });
  observe(kZVShareDocGroupsRefreshNotification, [this](const auto&) { tableView().reload(); });
  observe(kUserDefaultsHideActivityKey, [this](const auto&) {
    activityButton_->setHidden(ZVConfigManager::sharedInstance()->hideActivity());
  });
  observe(kUserDefaultsActivityRedDotKey, [this](const auto&) {
    redDotView_->setHidden(!Defaults::boolForUserKey(kUserDefaultsActivityRedDotKey));
  });
}

void ToolBoxTableViewController::checkRecycleBinOverDueNum() {
  ZVRecycleBinManager::overdueDirFileNumGetwithCompletion(
      weakly([this](int64_t overdue, int64_t, const platform::Error&) {
        if (std::exchange(recycleBinOverdueNum_, overdue) != overdue) tableView().reload();
      }));
}

// --- The rows ---

void ToolBoxTableViewController::setUpTableViewData() {
  const auto info = AdvertiseInfo::parse(Defaults::objectForKey(kAdvertiseInfo).toString());
  sections_.clear();
  if (!info.banners.empty()) sections_.push_back({bannerRow(info)});
  sections_.push_back(toolRows(info.shareLinksManagerURL));
  sections_.push_back({{"设置", "ic_setting.png", 33020,
                        [this] { ui::push<SettingsTableViewController>(*this); }}});
}

auto ToolBoxTableViewController::bannerRow(const AdvertiseInfo& info) -> ToolBoxTableViewItem {
  QStringList titles;
  for (const AdvertiseInfo::Banner& banner : info.banners) titles << banner.title;
  const auto view = std::make_shared<CyclingBanner>(titles);
  const auto open = [this, view, banners = info.banners] {
    const AdvertiseInfo::Banner& banner = banners[view->currentIndex()];
    pushWebPage(*this, banner.title, banner.url);
  };
  const auto decorate = [view](Cell& cell) {
    cell.textLabel()->setText({});
    cell.detailLabel()->setText("活动详情");
    cell.setAdView(view);
  };
  return {"活动", "ic_vip_activity.png", 0, open, decorate};
}

auto ToolBoxTableViewController::toolRows(const QString& shareLinksManagerURL) -> Section {
  const auto openShared = [this] {
    routes::open(*this, route::SharedFolders{});
    ZVShareDocGroupsManager::sharedInstance()->hasReadTopThumb();
    tableView().reload();
  };
  const auto markShared = [](Cell& cell) {
    cell.setShowsRedDot(ZVShareDocGroupsManager::sharedInstance()->showAtTopThumb());
  };
  const auto countOverdue = [this](Cell& cell) {
    if (recycleBinOverdueNum_ <= 0) return;
    cell.detailLabel()->setText(QString("%1个文件即将过期").arg(recycleBinOverdueNum_));
  };

  Section rows{{"共享", "ShareGroup.png", 33004, openShared, markShared}};
  if (!shareLinksManagerURL.isEmpty()) {
    rows.push_back({"分享链接", "ic_sharelink.png", 0,
                    [=, this] { pushWebPage(*this, "分享链接", shareLinksManagerURL); }});
  }
  if (!device::isIPad()) {
    rows.push_back({"通讯录", "ic_contacts.png", 33005, [this] { jumpToDOZoz(); }});
  }
  rows.push_back(
      {"收藏夹", "ic_star.png", 33008, [this] { ui::push<ZVFavouriteViewController>(*this); }});
  rows.push_back({"剪贴板", "ic_clipboard_toolbox.png", 0,
                  [this] { routes::open(*this, route::Clipboard{}); }});
  rows.push_back({"回收站", "ic_recycle.png", 33010,
                  [this] { ui::push<ZVRecyclebinViewController>(*this); }, countOverdue});
  rows.push_back({"清理手机已备份照片", "ic_mobile.png", 33017,
                  [this] { routes::open(*this, route::Link{.url = "zelvar://photocleaner"}); }});
  return rows;
}

/// The contacts app is opened only once its guide has been shown.
void ToolBoxTableViewController::jumpToDOZoz() {
  platform::UrlOpener& opener = platform::Application::shared()->urlOpener();
  const bool isInstalled = opener.canOpen(platform::Url("dozoz://"));
  if (isInstalled && Defaults::boolForKey(kContactsGuideShownKey)) {
    opener.open(platform::Url("dozoz://sync_view?from=mvcloud"));
    return;
  }
  Defaults::setBool(true, kContactsGuideShownKey);
  pushWebPage(*this, "通讯录",
              platform::deploymentText("web.contacts_guide") +
                  QString("/?from=3040&app_install=%1").arg(int{isInstalled}));
}

int ToolBoxTableViewController::numberOfSections(ui::TableView&) {
  return static_cast<int>(sections_.size());
}

int ToolBoxTableViewController::numberOfRowsInSection(ui::TableView&, int section) {
  return static_cast<int>(sections_[section].size());
}

ui::CellPtr ToolBoxTableViewController::cellForRowAtIndexPath(ui::TableView&, ui::IndexPath path) {
  const ToolBoxTableViewItem& row = sections_[path.section][path.item];
  const auto cell = dequeue<Cell>();
  cell->textLabel()->setText(row.itemName);
  cell->imageView()->setImage(ui::Image::named(row.itemIcon));
  cell->detailLabel()->setText({});
  cell->setShowsRedDot(false);
  cell->setAdView(nullptr);
  if (row.decorate) row.decorate(*cell);
  return cell;
}

void ToolBoxTableViewController::didTapRow(ui::IndexPath path) {
  const ToolBoxTableViewItem row = sections_[path.section][path.item];
  platform::logDebug(kModuleUI, "点击" + row.itemName);
  if (row.statCode != 0) reportTouch(row.statCode);
  row.open();
}

// --- The activity button ---

void ToolBoxTableViewController::setUpActivityButton() {
  activityButton_ =
      std::make_shared<ui::Button>(ui::Image::named("navbar_ic_activity"),
                                   weakly([this](ui::Control&) { onActivitityIconPressed(); }));
  activityButton_->setFrame({0, 0, kButtonSide, kButtonSide});
  activityButton_->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
  activityButton_->setDimsWhenPressed(false);
  redDotView_ =
      activityButton_->add(std::make_shared<ui::ImageView>(ui::Image::named("ic_reddot")));
  redDotView_->setFrame({kButtonSide - kDotSide, 0, kDotSide, kDotSide});
  navigationItem()->setRightItem(ui::BarItem::custom(activityButton_));
}

void ToolBoxTableViewController::onActivitityIconPressed() {
  if (navigationController()->topPage() != this) return;
  reportTouch(33002);
  if (!isStWebRefreshed_) return ZVMessageTip::warnning("刷新信息中，请稍后重试");
  ui::push<ActivityWebViewController>(*this);
  hideActRedDot();
}

void ToolBoxTableViewController::hideActRedDot() {
  redDotView_->setHidden(true);
  if (!Defaults::boolForUserKey(kUserDefaultsActivityRedDotKey)) return;
  Defaults::setUserBool(false, kUserDefaultsActivityRedDotKey);
  platform::NotificationCenter::shared()->post(kUserDefaultsActivityRedDotKey);
  ZVActivityManager::sharedManager()->actRedDothadRead();
}
