#include "app/features/sharedfolders/ZVShareDocGroupsViewController.h"

#include "app/common/LogModules.h"
#include "app/common/NotificationNames.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/files/Coding.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/sharedfolders/SharedFolderCells.h"
#include "app/features/sharedfolders/ZVCreateDirectoryViewController.h"
#include "app/features/sharedfolders/ZVShareDocGroupDetailViewController.h"
#include "app/routes/Routes.h"
#include "app/routes/SharedFolders.h"
#include "app/services/account/ZVLoginManager.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/shared/share/ZVShareDocGroupsManager.h"
#include "app/shared/views/bars/ZVCustomNavigationBar.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/text/Text.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/Question.h"
#include "platform/ui/pages/Steps.h"

using namespace sharedfolders;
using GroupsPage = ZVShareDocGroupsViewController;

namespace {

constexpr int64_t kTouchCreate = 38001;
constexpr int64_t kTouchFolder = 38002;

ZVShareDocGroupsManager& manager() {
  return *ZVShareDocGroupsManager::sharedInstance();
}

/// Whoever has the keys can join, so the log gets only their beginnings.
void logInvitation(const QVariantMap& params) {
  const auto text = [&](const char* key) { return params.value(key).toString(); };
  const auto start = [&](const char* key) { return text(key).left(4) + "…"; };
  platform::logInfo(
      kModuleShareDir,
      QString("收邀请加入共享目录 group_owner_uin:%1, invite_nickname:%2, dir_key:%3, "
              "dir_name:%4, group_key:%5")
          .arg(QString::number(platform::integerValue(text("group_owner_uin"))),
               text("invite_nickname"), start("dir_key"), text("dir_name"), start("group_key")));
}

bool isSignedIn(int64_t user) {
  return ZVLoginManager::sharedInstance()->loginState() == ZVLoginState::loggedIn &&
         ZVUserManager::sharedInstance()->uin() == user;
}

void bringListToFront(ui::ViewController& top) {
  ui::NavigationController* const stack = top.navigationController();
  if (!stack) {
    const auto list = std::make_shared<GroupsPage>();
    const auto own =
        std::make_shared<ui::NavigationController>(list, std::make_shared<ZVCustomNavigationBar>());
    list->navigationItem()->setLeftItem(ui::BarItem::text(
        "关闭", own->weakly([&shown = *own](ui::BarItem&) { shown.leave(true); })));
    return top.present(own, true);
  }
  GroupsPage* const list = GroupsPage::findIn(*stack);
  if (!list) return stack->push(std::make_shared<GroupsPage>(), false);
  list->startLoad(true);
  stack->popTo(list, true);
}

void returnToFolder(ui::ViewController& from, const route::SharedFolderBelow&) {
  ui::NavigationController* const stack = from.navigationController();
  const auto& pages = stack->pages();
  const auto folder = std::find_if(pages.rbegin(), pages.rend(), [](const ui::PagePtr& page) {
    return dynamic_cast<const ZVShareDocGroupDetailViewController*>(page.get());
  });
  if (folder == pages.rend()) {
    stack->pop(true);
  } else {
    stack->popTo(folder->get(), true);
  }
}

QString proposedName(const OwnItems& items) {
  if (!items.dirs.isEmpty()) return items.dirs.first()->name();
  return items.isEmpty() ? QString() : platform::withoutPathExtension(items.files.first()->name());
}

}  // namespace

// --- The ways here ---

void GroupsPage::addRoutes() {
  routes::add<route::SharedFolders>([](ui::ViewController& from, const route::SharedFolders& to) {
    const OwnItems items{
        {to.dirs.begin(), to.dirs.end()}, {to.files.begin(), to.files.end()}, to.srcDirkey};
    if (auto* const stack = from.navigationController()) {
      stack->push(std::make_shared<GroupsPage>(items), true);
    }
  });
  routes::add<route::SharedFolderBelow>(returnToFolder);
}

ui::PagePtr GroupsPage::viewControllerWithUserInfos(const QVariantMap&) {
  return std::make_shared<GroupsPage>();
}

/// Any page can hold the link, and whoever has sent it sees who joins.
void GroupsPage::askToJoin(const QVariantMap& params, ui::ViewController* (*topPage)()) {
  logInvitation(params);
  const QString host = params.value("invite_nickname").toString();
  ui::Question{.title = host.isEmpty() ? "加入共享目录？" : "加入" + host + "的共享目录？",
               .message = params.value("dir_name").toString(),
               .button = "加入"}
      .ask([=] { join(params, topPage); });
}

void GroupsPage::join(const QVariantMap& params, ui::ViewController* (*topPage)()) {
  ZVMessageTip::loading();
  const int64_t user = ZVUserManager::sharedInstance()->uin();
  const auto joined = [topPage, user](const platform::Error& error) {
    if (!isSignedIn(user)) return ZVMessageTip::hide(false);
    if (error) return ZVMessageTip::error(cloudErrorDesc(error, "加入共享失败!"));
    ZVMessageTip::hide(true);
    if (ui::ViewController* const top = topPage()) bringListToFront(*top);
  };
  sdk().joinShareAlbum(hexStringToBinary(params.value("dir_key").toString()),
                       platform::onMain(joined));
}

GroupsPage* GroupsPage::findIn(const ui::NavigationController& stack) {
  for (const ui::PagePtr& page : stack.pages()) {
    if (auto* const list = dynamic_cast<GroupsPage*>(page.get())) return list;
  }
  return nullptr;
}

// --- The list ---

GroupsPage::ZVShareDocGroupsViewController(OwnItems toShare)
    : SharedListViewController({.action = "新建共享目录",
                                .empty = "暂时没有共享目录",
                                .emptyDetail = "您可以在这里创建您的共享目录"}),
      toShare_(std::move(toShare)) {
  setTitle("共享目录");
}

void GroupsPage::viewDidLoad() {
  SharedListViewController::viewDidLoad();
  // The dots are the phone's own.
  observer_.observe(kZVShareDocGroupsRefreshNotification,
                    [this](const auto&) { reloadThumbData(); });
}

void GroupsPage::viewWillDisappear(bool animated) {
  SharedListViewController::viewWillDisappear(animated);
  manager().hasReadTopThumb();
}

void GroupsPage::beginLoadData(bool refresh) {
  SharedListViewController::beginLoadData(refresh);
  manager().fetchShareAlbumList(platform::onMain(
      weakly([this](const ZelvarDirList& dirs, bool finished, const platform::Error& error) {
        if (error) return endLoadData(true, error);
        show({actionSection(), ListSection(dirs.begin(), dirs.end())}, finished);
      })));
}

ui::CellPtr GroupsPage::cellForItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) {
  const ui::CellPtr cell = SharedListViewController::cellForItemAtIndexPath(list, path);
  if (auto* const row = dynamic_cast<ZVShareDocGroupCell*>(cell.get())) {
    row->showUserLogos();
    row->setShowRedDot(manager().needShowRedPoint(*itemAt(path).as<ZelvarDir>()));
  }
  return cell;
}

// --- Taps ---

void GroupsPage::didSelectAction() {
  ui::push<ZVCreateDirectoryViewController>(*this, proposedName(toShare_));
  reportTouch(kTouchCreate);
}

void GroupsPage::didSelectItem(ui::IndexPath path) {
  const auto dir = itemAt(path).as<ZelvarDir>();
  if (!dir) return;
  toShare_.isEmpty() ? ui::push(*this, pageOf(dir)) : askToShareInto(dir);
  reportTouch(kTouchFolder);
}

void GroupsPage::askToShareInto(const ZelvarDirPtr& dir) {
  const auto alert = ui::Alert::make("", "是否共享到该目录下？");
  alert->addCancel("取消",
                   [] { platform::logInfo(kModuleShareDir, "用户取消和好友共享的选择目录"); });
  alert->addButton("确定", ui::AlertButton::normal, weakly([this, dir] {
                     if (CloudNetworkUtils::isNetworkEnable()) return ui::push(*this, pageOf(dir));
                     ZVMessageTip::error(CloudNetworkUtils::noNetworkErrorDescription());
                   }));
  alert->show(this);
}

ui::PagePtr GroupsPage::pageOf(const ZelvarDirPtr& dir) {
  // Queued first, so that the redraw which the page's leaving causes finds the mark gone.
  manager().hasReadShareDocDir(dir);
  return std::make_shared<ZVShareDocGroupDetailViewController>(dir, dir,
                                                               std::exchange(toShare_, {}));
}
