// What the screens of the app share: lists, the actions on their items, sharing and toasts.

#include "app/shared/actions/UploadChooseDirectoryViewController.h"
#include "app/shared/filelist/FileActionsViewController.h"
#include "app/shared/share/ZVShareManager.h"
#include "app/shared/share/ZVShareObject.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "app/shell/patches/IndexPathBridge.h"
#include "app/shell/patches/OpenClasses.h"
#include "app/shell/patches/ScriptDelegate.h"
#include "platform/ui/pages/NavigationController.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/patch/runtime/ClassBuilder.h"

namespace shell {
namespace {

using patch::ClassBuilder;
using Chooser = UploadChooseDirectoryViewController;

struct SearchDelegate final : ZVCollectionViewControllerDelegate, ScriptDelegate {
  void searchControllerDidShow() override { tell("searchControllerDidShow"); }
  void searchControllerWillHide() override { tell("searchControllerWillHide"); }
  void searchControllerDidHide() override { tell("searchControllerDidHide"); }
};

struct ChooserDelegate final : UploadChooseDirectoryViewControllerDelegate, ScriptDelegate {
  void didCancel(Chooser& chooser) override { tell("didCancel:", chooser); }
  void didConfirmChoose(Chooser& chooser, const ZelvarDirPtr& dir) override {
    tell("viewController:didConfirmChoose:", chooser, dir);
  }
  void addFolderDidSelect(Chooser& chooser) override { tell("addFolderDidSelect:", chooser); }
};

void openLists() {
  using List = ZVCollectionViewController;
  using Files = FileActionsViewController;
  ClassBuilder<List, ui::ViewController>("ZVCollectionViewController")
      .replaceable<&List::beginLoadData>("beginLoadData:")
      .method("itemAt:", [](const List& list,
                            ui::IndexPath path) { return list.itemAt(path).as<ZelvarModel>(); })
      .method("collectionView", &List::collectionView)
      .method("setSearchDelegate:", [](List& list, const QVariant& delegate) {
        list.setSearchDelegate(ScriptDelegate::of<SearchDelegate>(delegate));
      });
  ClassBuilder<Files, List>("FileActionsViewController")
      .replaceable<&Files::shareItemAction>("shareItemAction")
      .replaceable<&Files::downloadItemAction>("downloadItemAction")
      .replaceable<&Files::deleteItemAction>("deleteItemAction")
      .replaceable<&Files::moreItemAction>("moreItemAction")
      .replaceable<&Files::renameItemAction>("renameItemAction")
      .replaceable<&Files::moveItemAction>("moveItemAction")
      .replaceable<&Files::favoriteItemAction>("favoriteItemAction")
      .replaceable<&Files::openInAction>("openInAction")
      .replaceable<&Files::fileInfoAction>("fileInfoAction")
      .replaceable<&Files::jumpToDirAction>("jumpToDirAction")
      .replaceable<&Files::shareDirAction>("shareDirAction")
      .method("selectedItems", &Files::selectedItems);
  ClassBuilder<Chooser, ui::ViewController>("UploadChooseDirectoryViewController")
      .classMethod(
          "inNavigationWithDelegate:confirmTitle:",
          [](const QVariant& delegate, const QString& title) -> ui::PagePtr {
            return Chooser::inNavigation(
                {.delegate = ScriptDelegate::of<ChooserDelegate>(delegate), .confirmTitle = title});
          });
}

void openSharing() {
  ClassBuilder<ZVShareObject>("ZVShareObject")
      .replaceable<&ZVShareObject::fetchShareObject>("fetchShareObject:parts:completion:")
      .replaceable<&ZVShareObject::fetchShareLink>("fetchShareLink:completion:");
  ClassBuilder<ZVShareManager>("ZVShareManager")
      .classMethod("sharedInstance", &ZVShareManager::sharedInstance)
      .replaceable<&ZVShareManager::isShareEntranceEnable>("isShareEntranceEnable:")
      .replaceable<&ZVShareManager::showShareViewController>("showShareViewController:completion:");
}

void openToasts() {
  ClassBuilder<ZVMessageTip>("ZVMessageTip")
      .replaceable<&ZVMessageTip::success>("success:")
      .replaceable<&ZVMessageTip::error>("error:")
      .replaceable<&ZVMessageTip::warnning>("warnning:")
      .replaceable<&ZVMessageTip::tip>("tip:")
      .classMethod("loading:", [](const QString& text) { ZVMessageTip::loading(text); })
      .classMethod("hide:", &ZVMessageTip::hide);
}

}  // namespace

void openScreens() {
  openLists();
  openSharing();
  openToasts();
}

}  // namespace shell
