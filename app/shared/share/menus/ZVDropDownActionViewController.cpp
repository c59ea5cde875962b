#include "app/shared/share/menus/ZVDropDownActionViewController.h"

#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Screen.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

using Key = ZVDropDownAction::Key;

constexpr double kMenuRowHeight = 124;
const QColor kTextColor(77, 77, 77);
const IconStrip::Style kStripStyle{.itemSize = {60, kMenuRowHeight},
                                   .gap = 12,
                                   .insets = {8, 0, 8, 0},
                                   .iconFrame = {0, 13, 60, 60},
                                   .labelFrame = {0, 82, 60, 42},
                                   .labelColor = kTextColor};

enum Kind { kFile = 1, kNote = 2, kFolder = 4, kNoItem = 8, kAny = 15 };

struct Action {
  Key key;
  const char* label;
  const char* icon;
  /// The kinds of item that it is offered for.
  int kinds;
  /// 0 for none.
  int statisticsCode;
};

constexpr Action kActions[] = {
    {Key::kSaveToCloud, "转存到Zelvar", "more_ic_zelvar", kAny, 36018},
    {Key::kDownload, "下载", "more_ic_download", kFile | kNote, 36009},
    {Key::kOpen, "打开", "more_ic_openFile", kAny, 36020},
    {Key::kShareWithFriends, "和好友共享", "shareFriends", kAny, 36017},
    {Key::kFileInfo, "文件信息", "more_ic_fileinfo", kFile | kNoItem, 0},
    {Key::kMove, "移动到", "more_ic_move", kAny & ~kNote, 36010},
    {Key::kDelete, "删除", "more_ic_dele", kAny, 36011},
    {Key::kStar, "收藏", "more_ic_star_off", kAny & ~kFolder, 36013},
    {Key::kOpenWith, "打开方式", "more_ic_open", kFile | kNote, 36014},
    {Key::kJumpToDir, "跳转到目录", "more_ic_contents", kAny & ~kNote, 36019},
    {Key::kRename, "重命名 ", "more_ic_rename", kAny & ~kNote, 36015},
    {Key::kRestore, "还原", "more_ic_restore", kAny, 36016},
    {Key::kHide, "隐藏", "more_ic_hide", kAny, 36012},
};

Kind kindOf(const ZelvarItem* item) {
  if (const auto* file = dynamic_cast<const ZelvarFile*>(item)) {
    return file->type() == ZelvarFile::note ? kNote : kFile;
  }
  return item && item->isDir() ? kFolder : kNoItem;
}

IconStrip::Icon lookOf(const Action& action, const ZelvarItem* item) {
  IconStrip::Icon icon{action.label, action.icon};
  const auto* file = dynamic_cast<const ZelvarFile*>(item);
  if (!file) return icon;
  if (action.key == Key::kStar && file->isStared()) icon.picture = "more_ic_star_on";
  if (action.key == Key::kFileInfo && file->type() == ZelvarFile::picture) icon.label = "图片信息";
  if (action.key == Key::kFileInfo && file->type() == ZelvarFile::video) icon.label = "视频信息";
  return icon;
}

}  // namespace

ZVDropDownActionViewController::ZVDropDownActionViewController(Setup setup)
    : ZVShareBaseViewController(
          setup.operateItem ? ZelvarItemList{setup.operateItem} : setup.shareItems,
          [completion = setup.completion](bool success) {
            if (completion) completion(success, Key::kShareEntrance);
          }),
      setup_(std::move(setup)) {}

double ZVDropDownActionViewController::buildPanel(ui::View& panel) {
  double y = addTitle(panel);
  if (!setup_.disableShare) y = addShareStrip(panel, y);
  actionStrip_ =
      panel.add(std::make_shared<IconStrip>(kStripStyle, panel.width(), y, kMenuRowHeight));
  showActions();
  if (setup_.blockDict.contains(Key::kStar)) requestStarStatus();

  const auto cancel = addCancelButton(y + kMenuRowHeight, {59, 151, 245});
  cancel->setBackgroundColor(Qt::white);
  return cancel->frame().bottom();
}

double ZVDropDownActionViewController::addTitle(ui::View& panel) const {
  constexpr double kMargins = 18;
  if (!setup_.operateItem) return kMargins;
  const auto title = panel.add(
      std::make_shared<ui::Label>(setup_.operateItem->name(), ui::systemFont(12), kTextColor));
  title->setLines(0);
  title->setAlignment(Qt::AlignHCenter);
  const double width = panel.width() - 16;
  title->setFrame({8, 8, width, ui::measure(title->text(), title->font(), width).height()});
  title->setResizing(ui::kFlexibleWidth);
  return title->height() + kMargins;
}

double ZVDropDownActionViewController::addShareStrip(ui::View& panel, double y) {
  std::vector<IconStrip::Icon> icons;
  for (const ShareEntranceInfo& info : offeredEntrances()) {
    icons.push_back(iconOf(info, info.dropDownCode));
  }
  const auto strip =
      panel.add(std::make_shared<IconStrip>(kStripStyle, panel.width(), y, kMenuRowHeight));
  strip->setIcons(std::move(icons));

  QRectF edge = strip->frame();
  edge.setTop(edge.bottom() - ui::Screen::main().pixel());
  const auto line = panel.add(std::make_shared<ui::View>(edge));
  line->setResizing(strip->resizing());
  line->setBackgroundColor({200, 199, 204});
  return edge.bottom();
}

void ZVDropDownActionViewController::showActions() {
  const ZelvarItem* const item = setup_.operateItem.get();
  std::vector<IconStrip::Icon> icons;
  for (const Action& action : kActions) {
    if (!setup_.blockDict.contains(action.key) || !(action.kinds & kindOf(item))) continue;
    icons.push_back(lookOf(action, item));
    icons.back().tapped = weakly([this, &action] {
      executeOperation(action.key);
      if (!action.statisticsCode) return;
      reportTouch(action.statisticsCode);
    });
  }
  actionStrip_->setIcons(std::move(icons));
}

void ZVDropDownActionViewController::executeOperation(int key) {
  close(true);
  if (const auto& block = setup_.blockDict.at(key)) block();
  if (setup_.completion) setup_.completion(true, key);
}

void ZVDropDownActionViewController::didCancel() {
  if (setup_.completion) setup_.completion(false, Key::kNone);
}

void ZVDropDownActionViewController::requestStarStatus() {
  const auto file = std::dynamic_pointer_cast<ZelvarFile>(setup_.operateItem);
  if (!file) return;
  // Dropped once the menu is closing: the user may have changed the star since.
  const auto show = [this, file](const ZelvarFileList& files, const platform::Error& error) {
    if (error || files.isEmpty() || isPanelHidden()) return;
    if (file->isStared() == files.first()->isStared()) return;
    file->setIsStared(files.first()->isStared());
    showActions();
  };
  base::shared<ZelvarSDK>()->fetchStarInfo({file}, platform::onMain(weakly(show)));
}
