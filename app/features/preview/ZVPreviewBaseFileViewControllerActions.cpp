// The bars of a file's page, and what their items do.

#include "app/features/preview/FileChanges.h"
#include "app/features/preview/ZVPreviewBaseFileViewController.h"
#include "app/features/preview/downloadButtonCustomView.h"
#include "app/routes/FileInfo.h"
#include "app/routes/Folder.h"
#include "app/routes/Routes.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/shared/actions/ZVUIAddStarFileAction.h"
#include "app/shared/actions/ZVUIDeleteFilesAction.h"
#include "app/shared/actions/ZVUIMoveFileAction.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/share/ZVDropDownAction.h"
#include "app/shared/share/ZVShareManager.h"
#include "app/shared/share/ZVUIOpenTypeAction.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/Question.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarDir.h"

using platform::Error;

namespace {

/// The preview goes on with a neighbour. It closes when its list does not let go of the file.
void leaveDeletedFile(ZVContainerViewController& container, const ZelvarFilePtr& file) {
  container.reloadData();
  ui::NavigationController* navigation = container.navigationController();
  if (navigation && navigation->topPage() == &container &&
      container.currentPreviewItem() == ListItem(file)) {
    navigation->pop(true);
  }
}

}  // namespace

/// A file that another app has handed in is not in the cloud; one of a shared folder gets its tool
/// bar from that folder's list.
void ZVPreviewBaseFileViewController::setUpBars() {
  const bool isInCloud = !ZVLocalFileManager::hasOpenInFile(*currentFile_);
  const bool isOwn =
      isInCloud && !currentFile_->isShare() && !(container() && container()->isComeFromShare());
  const auto more = moreBarButtonItemWithTaget(weakly([this](ui::BarItem&) { moreAction(); }));
  setRightBarButtonItems(isInCloud ? ui::BarItems{more} : ui::BarItems());
  setToolbarItems(isOwn ? defaultToolBarItems() : ui::BarItems());
  if (isOwn) fetchStarState();
}

ui::BarItems ZVPreviewBaseFileViewController::defaultToolBarItems() {
  const auto share = shareBarButtonItemWithTaget([file = currentFile_](ui::BarItem&) {
    ZVShareManager::sharedInstance()->showShareViewController({file});
  });
  const auto download = std::make_shared<downloadButtonCustomView>(QRectF(0, 0, 24, 24));
  download->setCurrentVC(this);
  download->setAction(weakly([this] { containerDownloadAction(); }));
  starItem_ = favoriteBarButtonItemWithTaget(weakly([this](ui::BarItem&) { starAction(); }));
  starItem_->setSelected(currentFile_->isStared());
  const auto remove =
      deleteBarButtonItemWithTaget(weakly([this](ui::BarItem&) { deleteAction(); }));
  const auto gap = flexibleSpaceBarButtonItem;
  return {share, gap(), ui::BarItem::custom(download), gap(), starItem_, gap(), remove};
}

// --- The star ---

/// Listings from the cache do not carry it.
void ZVPreviewBaseFileViewController::fetchStarState() {
  const auto arrived = [this, file = currentFile_, before = currentFile_->isStared()](
                           const ZelvarFileList& files, const Error& error) {
    const bool userWasFaster = file->isStared() != before;
    if (error || files.isEmpty() || userWasFaster) return;
    file->setIsStared(files.first()->isStared());
    showStar(*file);
  };
  base::shared<ZelvarSDK>()->fetchStarInfo({currentFile_}, platform::onMain(weakly(arrived)));
}

void ZVPreviewBaseFileViewController::showStar(const ZelvarFile& file) {
  if (&file == currentFile_.get()) starItem_->setSelected(file.isStared());
}

void ZVPreviewBaseFileViewController::starAction() {
  const ZelvarFilePtr file = currentFile_;
  if (!file) return;
  ZVUIAddStarFileAction::starFile({file}, !file->isStared(), weakly([this, file] {
                                    showStar(*file);
                                    // Perhaps only the answer is lost.
                                    if (file == currentFile_) fetchStarState();
                                  }));
  showStar(*file);
}

// --- Deleting and moving ---

void ZVPreviewBaseFileViewController::deleteAction() {
  if (!currentFile_) return;
  // By then this page may serve another file.
  const auto ended = [owner = ui::Weak<ZVContainerViewController>(container()),
                      file = currentFile_](const Error& error) {
    if (const auto container = owner.lock(); container && !error) {
      leaveDeletedFile(*container, file);
    }
  };
  ZVUIDeleteFilesAction::deleteItems({currentFile_}, *this, ended,
                                     weakly([this] { fileWillDeleteAction(); }));
}

void ZVPreviewBaseFileViewController::moveAction() {
  container()->present(UploadChooseDirectoryViewController::inNavigation(
                           {.delegate = this,
                            .confirmTitle = "移动",
                            .userInfo = {{"file", QVariant::fromValue(currentFile_)}}}),
                       true);
}

void ZVPreviewBaseFileViewController::didConfirmChoose(UploadChooseDirectoryViewController& chooser,
                                                       const ZelvarDirPtr& dir) {
  const auto file = chooser.userInfo().value("file").value<ZelvarFilePtr>();
  const auto noteMove = weakly([this, file] { isFileMoved_ |= file == currentFile_; });
  const auto moved = [=](const Error& error) {
    if (error) return;
    file->setPdirkey(dir->dirkey());
    file->setPdirName(dir->name());
    noteMove();
  };
  if (ZVUIMoveFileAction::moveItems({file}, dir->dirkey(), moved)) chooser.dismiss(true);
}

// --- The menu ---

void ZVPreviewBaseFileViewController::moreAction() {
  using Menu = ZVDropDownAction;
  const ZelvarFilePtr file = currentFile_;
  if (!file) return;
  // The list may drop the file while its menu is open.
  const auto onThisFile = [&](auto action) {
    return weakly([this, file, action] {
      if (currentFile_ && currentFile_->isEqual(*file)) action();
    });
  };
  Menu::Blocks blocks{
      {Menu::kFileInfo, onThisFile([this] { routes::open(*this, route::FileInfo{currentFile_}); })},
      {Menu::kOpenWith, onThisFile([this] { openWithAction(); })},
      {Menu::kRename, onThisFile([this] { preview::renameFile(*this, currentFile_); })},
  };
  if (!file->isShare()) {
    blocks[Menu::kMove] = onThisFile([this] { moveAction(); });
    blocks[Menu::kJumpToDir] = onThisFile([this, file] {
      routes::open(*this, route::Folder{.dirkey = file->pdirkey(), .name = file->pdirName()});
    });
  }
  Menu::actionWithBlockDict(std::move(blocks))
      .setDisableShare(file->isShare())
      .showActionFromController(container(), file);
}

void ZVPreviewBaseFileViewController::openWithAction() {
  if (ZVLocalFileManager::hasLocalFile(*currentFile_)) {
    return ZVUIOpenTypeAction::sharedInstance()->executeInViewController(*this, currentFile_);
  }
  ui::Question{.title = "下载后才能用其他应用打开", .button = "下载"}.ask(
      weakly([this] { containerDownloadAction(); }), this);
}
