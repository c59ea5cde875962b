#include "app/features/sharedfolders/ZVInviteFriendsViewController.h"

#include "app/features/sharedfolders/ZVShareDocGroupsViewController.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/shared/share/ZVShareManager.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/view/ImageView.h"

using namespace sharedfolders;
using InvitePage = ZVInviteFriendsViewController;

namespace {

struct Row {
  const char* picture;
  const char* title;
  int64_t touchCode;
  ShareEntrance target;
};

constexpr Row kRows[] = {
    {"ic_gabblo_1", "Gabblo邀请好友", 38005, ShareEntrance::gabblo},
    {"ic_kx_1", "KX邀请好友", 38006, ShareEntrance::kx},
};
constexpr double kInviteRowHeight = 56;

}  // namespace

void InvitePage::viewDidLoad() {
  FormViewController::viewDidLoad();
  navigationItem()->setHidesBackButton(true);
  setBarButton("完成", [this] { finish(); });
  setBanner("shared", "新建成功");
  tableView().setRowHeight(kInviteRowHeight);
}

int InvitePage::numberOfRowsInSection(ui::TableView&, int) {
  return std::size(kRows);
}

ui::CellPtr InvitePage::cellForRowAtIndexPath(ui::TableView&, ui::IndexPath path) {
  const auto cell = std::make_shared<ui::TableCell>();
  cell->imageView()->setImage(ui::Image::named(kRows[path.item].picture));
  cell->textLabel()->setText(kRows[path.item].title);
  cell->setAccessory(ui::Accessory::arrow);
  return cell;
}

void InvitePage::didTapRow(ui::IndexPath path) {
  const Row& row = kRows[path.item];
  reportTouch(row.touchCode);
  ZVShareManager::sharedInstance()->inviteShareDir(rootDir_, ownerUinOf(*rootDir_), row.target,
                                                   this);
}

void InvitePage::finish() {
  ui::NavigationController* const stack = navigationController();
  if (!stack || !isVisible()) return;  // the second half of a double tap on "下一步"
  std::vector<ui::PagePtr> pages = stack->pages();
  pages.resize(pages.size() - 2);  // this page and the one that asked for the name
  pages.push_back(dynamic_cast<ZVShareDocGroupsViewController&>(*pages.back()).pageOf(rootDir_));
  stack->setPages(std::move(pages), false);
}
