#include "app/features/sharedfolders/ZVShareDocGroupDetailViewController.h"

#include "app/common/NotificationNames.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/common/device/ZVUtil.h"
#include "app/common/items/CloudItems.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/sharedfolders/ZVShareDocChooseViewController.h"
#include "app/features/sharedfolders/ZVShareDocGroupMemberViewController.h"
#include "app/routes/FileInfo.h"
#include "app/routes/Routes.h"
#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/services/tasks/CellularQuestion.h"
#include "app/services/tasks/download/ZVDownloadUtil.h"
#include "app/services/tasks/upload/ZVUploadManager.h"
#include "app/shared/actions/ZVUIDeleteFilesAction.h"
#include "app/shared/actions/ZVUIDownloadAction.h"
#include "app/shared/actions/ZVUIRenameFileAction.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/share/ZVDropDownAction.h"
#include "app/shared/share/ZVShareDocGroupsManager.h"
#include "app/shared/views/bars/ZVCustomNavigationBar.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/Question.h"
#include "platform/ui/pages/Steps.h"

using namespace sharedfolders;
using actions::itemsOf;
using platform::Error;
using GroupPage = ZVShareDocGroupDetailViewController;

namespace {

constexpr int64_t kTouchAdd = 38003;
constexpr int64_t kTouchMembers = 38004;
constexpr int64_t kTouchPreview = 38008;
constexpr int64_t kTouchDownload = 38010;
constexpr int64_t kTouchRename = 38011;
constexpr int64_t kTouchDelete = 38012;

constexpr double kAfterDeleteSeconds = 0.4;
constexpr const char* kSavedItemKey = "SelectedZelvarFile";

}  // namespace

GroupPage::ZVShareDocGroupDetailViewController(ZelvarDirPtr currentDir, ZelvarDirPtr rootDir,
                                               OwnItems toShare)
    : SharedListViewController({.action = "添加文件",
                                .empty = "暂时没有共享文件",
                                .emptyDetail = "您可以在这里添加共享文件"}),
      currentDir_(std::move(currentDir)),
      rootDir_(std::move(rootDir)),
      toShare_(std::move(toShare)) {
  setTitle(currentDir_->name());
}

void GroupPage::viewDidLoad() {
  SharedListViewController::viewDidLoad();
  const auto showMembers = weakly([this](ui::BarItem&) {
    reportTouch(kTouchMembers);
    ui::push<ZVShareDocGroupMemberViewController>(*this, currentDir_, rootDir_);
  });
  navigationItem()->setRightItem(ui::BarItem::image(ui::Image::named("ic_share"), showMembers));
  if (!toShare_.isEmpty()) shareWithFiles(std::exchange(toShare_, {}), {}, {});
}

/// The page of the members may have given it a new name.
void GroupPage::viewWillAppear(bool animated) {
  SharedListViewController::viewWillAppear(animated);
  setTitle(currentDir_->name());
}

// --- The list ---

void GroupPage::beginLoadData(bool refresh) {
  SharedListViewController::beginLoadData(refresh);
  setTitle(currentDir_->name());
  fetchName();
  const auto& manager = ZVShareDocGroupsManager::sharedInstance();
  if (manager->needShowRedPoint(*rootDir_)) manager->hasReadShareDocDir(rootDir_);
  const auto answered = [this, load = ++newestLoad_](const ZelvarFileList& files,
                                                     const ZelvarDirList& dirs, bool finished,
                                                     const Error& error) {
    if (load != newestLoad_) return;
    if (!error) return showListing(files, dirs, finished);
    if (ZelvarErrorMessage::isGone(error)) showInterimSections({});
    tellFailure(error, "拉取列表失败!");
    endLoadData(false, error);
  };
  sdk().fetchShareAlbumFileList(currentDir_->dirkey(), ownerUin(), rootDir_->dirkey(),
                                platform::onMain(weakly(answered)));
}

void GroupPage::showListing(const ZelvarFileList& files, const ZelvarDirList& dirs, bool finished) {
  // The preview, the information page and the download queue name the shared folder by these.
  for (const ZelvarFilePtr& file : files) {
    file->setShareCreaterUin(ownerUin());
    file->setShareRootDirKey(rootDir_->dirkey());
    file->setShareRootDirName(rootDir_->name());
  }
  ListSections sections;
  if (currentDir_->isEqual(*rootDir_)) sections.push_back(actionSection());
  sections.emplace_back(dirs.begin(), dirs.end());
  sections.emplace_back(files.begin(), files.end());
  show(std::move(sections), finished);
}

/// Any change by a member is news of the shared folder, also a new name of the folder shown.
CloudLists GroupPage::shownLists() const {
  return {.kinds = CloudLists::sharedFolders, .folders = {currentDir_->dirkey().toStdString()}};
}

void GroupPage::askForNews(ZelvarSDK::StatusBlock answered) {
  sdk().refresh({.kinds = CloudLists::sharedFolders}, {});
  sdk().fetchShareAlbumFileList(
      currentDir_->dirkey(), ownerUin(), rootDir_->dirkey(),
      [answered](const auto&, const auto&, bool finished, const Error& error) {
        if (finished) answered(error);
      });
}

/// Only the list in which the folder stands knows its name.
void GroupPage::fetchName() {
  const auto named = platform::onMain(weakly([this](const ZelvarDirList& dirs) {
    const auto own =
        std::ranges::find_if(dirs, [this](const auto& dir) { return dir->isEqual(*currentDir_); });
    if (own == dirs.end()) return;
    currentDir_->setName((*own)->name());
    setTitle(currentDir_->name());
  }));
  if (currentDir_->isEqual(*rootDir_)) {
    return sdk().fetchShareAlbum(rootDir_->dirkey(), ownerUin(), rootDir_->dirkey(),
                                 [named](const ZelvarDirPtr& dir, bool, const Error&) {
                                   if (dir) named(ZelvarDirList{dir});
                                 });
  }
  sdk().fetchShareAlbumFileList(
      currentDir_->pdirkey(), ownerUin(), rootDir_->dirkey(),
      [named](const auto&, const ZelvarDirList& dirs, bool, const Error&) { named(dirs); });
}

void GroupPage::didSelectItem(ui::IndexPath path) {
  if (const auto dir = itemAt(path).as<ZelvarDir>()) {
    return ui::push<GroupPage>(*this, dir, rootDir_);
  }
  reportTouch(kTouchPreview);
  ZVBaseTypeViewController::didSelectItemAtIndexPath(*collectionView(), path);
}

// --- Actions on one item ---

std::shared_ptr<ZVContainerViewController> GroupPage::makeContainer(ui::IndexPath path) {
  const auto container = SharedListViewController::makeContainer(path);
  containerViewController_ = container;
  const auto run = [this](ItemAction action) {
    return weakly([this, action](ui::BarItem&) {
      const auto preview = containerViewController_.lock();
      const auto item = preview ? preview->currentPreviewItem().as<ZelvarItem>() : nullptr;
      if (item) (this->*action)(item);
    });
  };
  container->setComeFromShare(true);
  container->setDefaultStyle(kTransitionNone);
  container->setBottomToolBarItems(
      {shareToZelvarBarButtonItemWithTaget(run(&GroupPage::saveToZelvarAction)),
       flexibleSpaceBarButtonItem(),
       downloadBarButtonItemWithTaget(run(&GroupPage::downloadAction)),
       flexibleSpaceBarButtonItem(), renameBarButtonItemWithTaget(run(&GroupPage::renameAction)),
       flexibleSpaceBarButtonItem(), deleteBarButtonItemWithTaget(run(&GroupPage::deleteAction))});
  return container;
}

void GroupPage::didClickedDropDownButton(ZVBaseListCollectionViewCell& cell, ui::Button&) {
  const auto item = cell.currentCellItem().as<ZelvarItem>();
  if (!item) return;
  const auto run = [&](ItemAction action) { return weakly([=, this] { (this->*action)(item); }); };
  const ZVDropDownAction::Blocks blocks{
      {ZVDropDownAction::kSaveToCloud, run(&GroupPage::saveToZelvarAction)},
      {ZVDropDownAction::kDownload, run(&GroupPage::downloadAction)},
      {ZVDropDownAction::kFileInfo, run(&GroupPage::showFileInfo)},
      {ZVDropDownAction::kDelete, run(&GroupPage::deleteAction)},
      {ZVDropDownAction::kRename, run(&GroupPage::renameAction)},
  };
  ZVDropDownAction::actionWithBlockDict(blocks).setDisableShare(true).showActionFromController(
      this, item);
}

void GroupPage::saveToZelvarAction(const ZelvarItemPtr& item) {
  using Chooser = UploadChooseDirectoryViewController;
  const auto stack = Chooser::inNavigation({
      .delegate = this,
      .confirmTitle = "确定",
      .userInfo = {{kSavedItemKey, QVariant::fromValue(item)}},
  });
  static_cast<Chooser*>(stack->topPage())->setShouldShowFiles(false);
  navigationController()->present(stack, true);  // also over the preview
}

void GroupPage::didConfirmChoose(UploadChooseDirectoryViewController& chooser,
                                 const ZelvarDirPtr& dir) {
  const auto item = chooser.userInfo().value(kSavedItemKey).value<ZelvarItemPtr>();
  chooser.setConfirmButtonUserEnabled(false);
  const auto answered = chooser.weakly([&chooser](const Error& error) {
    chooser.setConfirmButtonUserEnabled(true);
    if (error) return actions::showFailure(error, "转存失败!");
    ZVMessageTip::success("转存成功");
    chooser.dismiss(true);
  });
  sdk().copyShareAlbumDirFileToZelvar(itemsOf<ZelvarDir>({item}), itemsOf<ZelvarFile>({item}),
                                      currentDir_->dirkey(), dir->dirkey(), ownerUin(),
                                      rootDir_->dirkey(), platform::onMain(answered));
}

void GroupPage::downloadAction(const ZelvarItemPtr& item) {
  reportTouch(kTouchDownload);
  const auto file = std::dynamic_pointer_cast<ZelvarFile>(item);
  if (!file) return;
  if (ZVLocalFileManager::hasLocalFile(*file)) return ZVMessageTip::success("文件本地已存在");
  if (!ZVUtil::isFreeDiskSpaceEnough(ZVDownloadUtil::missingSize(*file))) {
    return ZVMessageTip::warnning("设备存储空间不足，无法进行下载");
  }
  ZVUIDownloadAction::downloadFiles({file}, *this);
  const auto preview = containerViewController_.lock();
  if (preview && !isVideoFile(*file)) preview->reloadData();
}

void GroupPage::showFileInfo(const ZelvarItemPtr& item) {
  routes::open(*this, route::FileInfo{.file = std::dynamic_pointer_cast<ZelvarFile>(item)});
}

void GroupPage::renameAction(const ZelvarItemPtr& item) {
  reportTouch(kTouchRename);
  const auto ended = weakly([this, item](bool success, const QString& name) {
    if (!success) return;
    item->setName(name);
    if (const auto preview = containerViewController_.lock()) preview->reloadData();
  });
  ZVUIRenameFileAction::executeInViewController(*this, item, rootDir_, ended);
}

void GroupPage::deleteAction(const ZelvarItemPtr& item) {
  reportTouch(kTouchDelete);
  ui::Question{.title = "删除文件30天内可在添加者的回收站找回",
               .button = ZVUIDeleteFilesAction::deleteTitle({item}),
               .form = ui::Question::warning}
      .ask(weakly([this, item] { sendDelete(item); }), this);
}

void GroupPage::sendDelete(const ZelvarItemPtr& item) {
  ZVMessageTip::loading();
  const auto showRest = weakly([this] {
    delayed_.later("deleted", kAfterDeleteSeconds, [this] {
      ui::NavigationController* const stack = navigationController();
      if (stack && !containerViewController_.expired()) stack->popTo(this, true);
    });
  });
  const auto answered = [showRest](const Error& error) {
    if (error) return actions::showFailure(error, "删除失败!");
    ZVMessageTip::success("删除成功");
    showRest();
  };
  sdk().deleteShareAlbumDir(itemsOf<ZelvarDir>({item}), itemsOf<ZelvarFile>({item}),
                            currentDir_->dirkey(), ownerUin(), rootDir_->dirkey(),
                            platform::onMain(answered));
}

// --- Adding files ---

void GroupPage::didSelectAction() {
  reportTouch(kTouchAdd);
  if (presented()) return;
  const auto stack = std::make_shared<ui::NavigationController>(
      std::make_shared<ZVShareDocChooseViewController>(this),
      std::make_shared<ZVCustomNavigationBar>());
  chooser_ = stack;
  present(stack, true);
}

void GroupPage::shareWithFiles(const OwnItems& items, const ZVAssetInfoList& localFiles,
                               ZVUploadQuality quality) {
  if (!CloudNetworkUtils::isNetworkEnable()) {
    return ZVMessageTip::error(CloudNetworkUtils::noNetworkErrorDescription());
  }
  if (items.isEmpty() && localFiles.empty()) return ZVMessageTip::error("请选择需要共享的文件");
  const auto add = weakly([=, this](bool force) {
    if (!items.isEmpty()) copyIn(items);
    if (!localFiles.empty()) {
      ZVUploadManager::sharedInstance()->uploadShareAlbumList(localFiles, currentDir_, rootDir_,
                                                              force, quality);
    }
    closeChooser();
    ZVMessageTip::tip(localFiles.empty() ? "正在添加到共享目录" : "文件已添加到上传列表");
  });
  if (localFiles.empty() || !CloudNetworkUtils::is3G()) return add(false);
  askForCellular([add] { add(true); });
}

void GroupPage::copyIn(const OwnItems& items) {
  const auto answered = [](const Error& error) {
    if (error) actions::showFailure(error, "转存失败!");
  };
  sdk().copyShareAlbumDirFileFromZelvar(items.dirs, items.files, items.srcDirkey,
                                        currentDir_->dirkey(), ownerUin(), rootDir_->dirkey(),
                                        platform::onMain(answered));
}

void GroupPage::closeChooser() {
  const auto stack = std::exchange(chooser_, {}).lock();
  if (stack && stack->presenting()) stack->leave(true);
}
