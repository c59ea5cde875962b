#include "app/features/sharedfolders/ZVShareDocGroupMemberViewController.h"

#include <algorithm>

#include "app/common/NotificationNames.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/sharedfolders/MemberCells.h"
#include "app/features/sharedfolders/ZVShareDocGroupsViewController.h"
#include "app/features/sharedfolders/ZVShareDocRenameViewController.h"
#include "app/services/account/ZVUserManager.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/share/ZVShareManager.h"
#include "app/shared/share/partners/PartnerApps.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "app/shared/views/drawing/ViewLines.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/Question.h"
#include "platform/ui/pages/Steps.h"
#include "platform/ui/view/Fonts.h"
#include "sdk/cloud/model/ZelvarUser.h"

using namespace sharedfolders;
using MemberPage = ZVShareDocGroupMemberViewController;

namespace {

struct Invitation {
  const char* title;
  const char* picture;
  ShareEntrance target;
};

constexpr Invitation kByGabblo{"Gabblo邀请好友", "ic_album_gabblo", ShareEntrance::gabblo};
constexpr Invitation kByKX{"KX邀请好友", "ic_album_kx", ShareEntrance::kx};

constexpr int64_t kTouchName = 38007;
constexpr double kMemberRowHeight = 57;
constexpr double kMemberHeaderHeight = 72;
constexpr double kLeaveAreaHeight = 75;
constexpr double kReturnSeconds = 1.5;
constexpr double kPauseSeconds = 2;

/// By number: each load of the members makes new records.
auto isUser(const ZelvarUser& user) {
  return [uin = user.uin()](const ZelvarUserPtr& other) { return other->uin() == uin; };
}

}  // namespace

MemberPage::ZVShareDocGroupMemberViewController(ZelvarDirPtr currentDir, ZelvarDirPtr rootDir)
    : FormViewController("成员"),
      currentDir_(std::move(currentDir)),
      rootDir_(std::move(rootDir)) {}

bool MemberPage::isOwnerDir() const {
  return ownerUinOf(*rootDir_) == static_cast<uint64_t>(ZVUserManager::sharedInstance()->uin());
}

// --- The view ---

void MemberPage::viewDidLoad() {
  FormViewController::viewDidLoad();
  tableView().setBackgroundColor({249, 249, 249});
  tableView().setRowHeight(kMemberRowHeight);
  tableView().setShowsSeparators(false);
  tableView().registerCell<GroupNameCell>("GroupName");
  tableView().registerCell<ZVUserCell>("cell");
  tableView().setHeaderView(makeHeaderView());
  showMembers();
  loadMembers();
  observer_.observe(kListsChangedNotification, [this](const platform::Notification& note) {
    if (note.object.as<CloudLists>()->kinds & CloudLists::sharedFolders) loadMembers();
  });
  // Each photo of a backup says so, too.
  observer_.observe(kCloudChangedNotification, [this](const auto&) {
    if (calls_.isPlanned("members")) return;
    calls_.later("members", kPauseSeconds, [this] { loadMembers(); });
  });
}

void MemberPage::viewWillAppear(bool) {
  tableView().reload();  // the folder may have a new name
}

void MemberPage::loadMembers() {
  const auto answered = [this](const ZelvarDirPtr& dir, bool finished,
                               const platform::Error& error) {
    if (!finished || error) return;
    rootDir_->setName(dir->name());
    rootDir_->setUserList(dir->userList());
    rootDir_->setUser_count(dir->user_count());
    if (!tableView().isEditing()) return showMembers();
    // The other rows stay where they are under the user's finger.
    for (const ZelvarUserPtr& user : ZelvarUserList(userList_)) {
      if (std::ranges::none_of(dir->userList(), isUser(*user))) removeRowOf(user);
    }
  };
  sdk().fetchShareAlbum(rootDir_->dirkey(), ownerUinOf(*rootDir_), rootDir_->dirkey(),
                        platform::onMain(weakly(answered)));
}

void MemberPage::showMembers() {
  userList_ = rootDir_->userList();
  std::ranges::stable_sort(userList_, [](const ZelvarUserPtr& a, const ZelvarUserPtr& b) {
    return a->join_time() < b->join_time();
  });
  tableView().setFooterView(makeFooterView());
  tableView().reload();
}

ui::ViewPtr MemberPage::makeHeaderView() {
  const auto header =
      std::make_shared<ui::View>(QRectF(0, 0, view()->width(), kMemberHeaderHeight));
  const auto offered = partners::supportsApi(partners::App::gabblo) ? std::vector{kByGabblo, kByKX}
                                                                    : std::vector{kByKX};
  QRectF place(0, 0, header->width() / static_cast<double>(offered.size()), kMemberRowHeight);
  for (const Invitation& way : offered) {
    const auto button = header->add(std::make_shared<ui::Button>(QString(way.title)));
    button->setFrame(place);
    button->setImage(ui::Image::named(way.picture));
    button->setStacked(true, 2);
    button->setFont(ui::systemFont(12));
    button->setTitleColor(Qt::black);
    button->setBackgroundColor(Qt::white);
    button->onTap(weakly([this, target = way.target](ui::Control&) {
      ZVShareManager::sharedInstance()->inviteShareDir(rootDir_, ownerUinOf(*rootDir_), target,
                                                       this);
    }));
    addBottomLineWithColor(*button);
    if (&way != &offered.back()) addRightLineWithColor(*button);
    place.moveLeft(place.right());
  }
  return header;
}

ui::ViewPtr MemberPage::makeFooterView() {
  const double top = isOwnerDir() && userList_.size() > 1 ? kMemberRowHeight : 0;
  const auto footer =
      std::make_shared<ui::View>(QRectF(0, 0, view()->width(), top + kLeaveAreaHeight));
  if (top > 0) footer->add(makeRemoveButton());
  const auto leave = footer->add(std::make_shared<ui::Button>(
      leaveTitle(), weakly([this](ui::Control&) { deleteAlbumOrLogoutAlbum(); })));
  leave->setFrame(footer->bounds().adjusted(10, top + 15, -10, -15));
  leave->setBackgroundImage(autoResizableImage(ui::Image::named("bg_btn")));
  leave->setTitleColor(Qt::white);
  return footer;
}

std::shared_ptr<ui::Button> MemberPage::makeRemoveButton() {
  const auto button = std::make_shared<ui::Button>(QString("删除成员"));
  button->setFrame({0, 0, view()->width(), kMemberRowHeight});
  button->setImage(ui::Image::named("ic_dele"));
  button->setTitleColor(Qt::black);
  button->setTitleInsets({10, 0, 0, 0});
  button->setBackgroundColor(Qt::white);
  button->onTap(weakly([this, &self = *button](ui::Control&) {
    if (tableView().isEditing()) return endEditing();
    tableView().setEditing(true, true);
    self.setTitle("取消");
  }));
  addBottomLineWithColor(*button);
  return button;
}

// --- Rows ---

int MemberPage::numberOfRowsInSection(ui::TableView&, int) {
  return static_cast<int>(userList_.size()) + 1;
}

ui::CellPtr MemberPage::cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) {
  if (path.item == 0) {
    const auto row = table.dequeue<GroupNameCell>("GroupName");
    row->detailLabel()->setText(currentDir_->name());
    return row;
  }
  const auto row = table.dequeue<ZVUserCell>("cell");
  row->setUser(*userList_[path.item - 1], *rootDir_);
  return row;
}

void MemberPage::didTapRow(ui::IndexPath path) {
  if (path.item != 0) return;
  reportTouch(kTouchName);
  ui::push<ZVShareDocRenameViewController>(*this, currentDir_, rootDir_);
}

// --- Removing a member ---

std::optional<QString> MemberPage::actionTitleForRowAtIndexPath(ui::TableView&,
                                                                ui::IndexPath path) {
  return isOwnerDir() && path.item > 1 ? std::optional<QString>("移除") : std::nullopt;
}

void MemberPage::commitDeleteForRowAtIndexPath(ui::TableView&, ui::IndexPath path) {
  const ZelvarUserPtr user = userList_.value(path.item - 1);
  if (!user) return;
  const QString name = ZVUserCell::nameOf(*user);
  ui::Question{.title = "是否确定踢出成员: " + name,
               .message = QString("踢出成员 %1 后对方将失去目录的访问权限").arg(name),
               .button = "确定踢出",
               .form = ui::Question::warning}
      .ask(weakly([this, user] { kickOff(user); }), this);
}

void MemberPage::kickOff(const ZelvarUserPtr& user) {
  ZVMessageTip::loading("踢出中...");
  const auto removeRow = weakly([=, this] { removeRowOf(user); });
  const auto reload = weakly([this] { loadMembers(); });
  const auto answered = [=, root = rootDir_](const platform::Error& error) {
    if (error) {
      ZVMessageTip::error(cloudErrorDesc(error, QString("踢出失败: %1").arg(error.code)));
      return reload();  // perhaps only the answer is lost
    }
    ZVMessageTip::success("踢出成功");
    ZelvarUserList members = root->userList();
    root->setUser_count(root->user_count() - members.removeIf(isUser(*user)));
    root->setUserList(members);
    removeRow();
  };
  sdk().kickoffShareAlbum(rootDir_->dirkey(), user->uin(), platform::onMain(answered));
}

void MemberPage::removeRowOf(const ZelvarUserPtr& user) {
  const auto row = std::ranges::find_if(userList_, isUser(*user));
  if (row == userList_.end()) return;
  const int index = static_cast<int>(row - userList_.begin());
  userList_.removeAt(index);
  tableView().deleteRow({0, index + 1});
  if (userList_.size() == 1) endEditing();  // nobody is left to remove
}

/// Shows who has joined meanwhile, too.
void MemberPage::endEditing() {
  tableView().setEditing(false, true);
  showMembers();
}

// --- Leaving and dissolving ---

/// It ends the whole shared folder, and the page of a subfolder names only that one.
void MemberPage::deleteAlbumOrLogoutAlbum() {
  const char* const outcome =
      isOwnerDir() ? "后，文件将移入添加者的回收站" : "后，你将失去目录的访问权限!";
  ui::Question{.title = currentDir_->isEqual(*rootDir_) ? QString() : rootDir_->name(),
               .message = leaveTitle() + outcome,
               .button = leaveTitle(),
               .form = ui::Question::warning}
      .ask(weakly([this] { leaveForGood(); }), this);
}

void MemberPage::leaveForGood() {
  const auto stack = ui::strong(navigationController());
  if (!stack || std::exchange(isLeaving_, true)) return;
  ZVMessageTip::loading();
  // Holds the page: the user hears of the outcome also after going back.
  const auto ended = [self = ui::strong(this), stack,
                      folder = pageBelow(*stack)](const platform::Error& error) {
    self->isLeaving_ = false;
    // Removed or dissolved meanwhile, perhaps by the user's other phone, is as good.
    if (error && !ZelvarErrorMessage::isGone(error)) {
      return actions::showFailure(error, "删除失败!");
    }
    ZVMessageTip::success(self->leaveTitle() + "成功");
    platform::Queue::main().after(kReturnSeconds,
                                  [stack, folder] { returnToList(*stack, folder); });
  };
  const auto answered = platform::onMain(ended);
  if (!isOwnerDir()) return sdk().leaveShareAlbum(rootDir_->dirkey(), answered);
  sdk().deleteShareAlbum(rootDir_, ownerUinOf(*rootDir_), rootDir_->dirkey(), answered);
}

ui::PagePtr MemberPage::pageBelow(const ui::NavigationController& stack) const {
  const auto& pages = stack.pages();
  const auto own = std::ranges::find(pages, this, &ui::PagePtr::get);
  return own == pages.begin() ? nullptr : *std::prev(own);
}

/// Unless the user has left the folder meanwhile.
void MemberPage::returnToList(ui::NavigationController& stack, const ui::PagePtr& folder) {
  if (!std::ranges::count(stack.pages(), folder)) return;
  const ui::ViewController* const list = ZVShareDocGroupsViewController::findIn(stack);
  stack.popTo(list ? list : stack.pages().front().get(), true);
}
