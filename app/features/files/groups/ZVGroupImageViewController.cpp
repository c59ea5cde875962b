#include "app/features/files/groups/ZVGroupImageViewController.h"

#include "app/features/files/groups/GroupActions.h"
#include "app/features/files/groups/ZVGroupChooseViewController.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/actions/BatchedRun.h"
#include "app/shared/screens/LoadingTitleView.h"
#include "app/shared/views/bars/ZVCustomNavigationBar.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/ui/pages/NavigationController.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarGroup.h"

using platform::Error;

namespace {

constexpr int64_t kUngrouped = 1;  // the group that can be neither renamed nor deleted
constexpr double kAfterToastSeconds = 1;
constexpr uint64_t kMostInRequest = 1000;

}  // namespace

ZVGroupImageViewController::ZVGroupImageViewController(ZelvarGroupPtr group)
    : BrowserListViewController({.emptyImage = "img_empty_photo",
                                 .emptyText = "图片分组为空",
                                 .emptyDetail = "您可以将其它分组的照片移动到这里"},
                                {.viewTypeKey = {}}),
      currentGroup_(std::move(group)) {
  selectedUseCheckButton = true;
  shouldUseLoadingTitleView = true;
  shouldUseYellowBar = false;
  shouldUseSearchHeader = false;
  longPressToEditingEnabled = false;
  setHidesBottomBarWhenPushed(true);
  setTitle(currentGroup_->groupName());
  navigationItem()->setRightItem(defaultEditButtonItem());
}

std::shared_ptr<ZVCollectionViewFlowLayout> ZVGroupImageViewController::makeLayout() const {
  const auto layout = std::make_shared<ZVCollectionViewFlowLayout>();
  layout->autoSpace = false;
  layout->setSectionInset({0, 10, 0, 0});
  layout->setItemSpacing(1);
  layout->setLineSpacing(1);
  layout->setColumnCount(4);
  return layout;
}

// --- Loading ---

/// The service has no listing by group: the cache knows it once it has the account's pictures.
/// Those are brought up to date as a whole; page by page, each page would read all before it again.
void ZVGroupImageViewController::beginLoadData(bool refresh) {
  BrowserListViewController::beginLoadData(refresh);
  load([groupId = currentGroup_->groupId()](const ListLoader::Reply& reply) {
    const auto show = [=](bool finished, const Error& syncError) {
      base::shared<ZelvarSDK>()->fetchGroupImage(groupId, [=](ZelvarFileList files, Error error) {
        const Error& failure = syncError ? syncError : error;
        reply({.hasMore = bool(failure), .finished = finished, .error = failure},
              [files] { return ListLoader::sectionsOf(files); });
      });
    };
    show(false, {});
    base::shared<ZelvarSDK>()->fetchFileListRecursively(
        kPicturesAndVideos,
        [show](const ZelvarFileList&, bool, bool finished, ZelvarDataFrom, const Error& error) {
          if (finished) show(true, error);
        });
  });
}

QString ZVGroupImageViewController::footerViewText() const {
  return QString("%1张照片").arg(itemCount());
}

// --- Bars. An empty group can still be renamed and deleted, so the edit button stays enabled. ---

void ZVGroupImageViewController::reloadThumbData() {
  BrowserListViewController::reloadThumbData();
  defaultEditButtonItem()->setEnabled(true);
}

void ZVGroupImageViewController::setupNormalNavigationItem() {
  BrowserListViewController::setupNormalNavigationItem();
  defaultEditButtonItem()->setEnabled(true);
}

void ZVGroupImageViewController::refreshTitle() {
  BrowserListViewController::refreshTitle();
  if (isEditing() && selectedSet().isEmpty()) loadingTitleView()->setTitle("选择照片");
}

void ZVGroupImageViewController::makeToolBarItems() {
  if (!bottomToolBarItems().empty()) return;
  const auto item = [this](const QString& title, void (ZVGroupImageViewController::*action)()) {
    return ui::BarItem::text(title, weakly([this, action](ui::BarItem&) { (this->*action)(); }));
  };
  coverItem_ = item("设为封面", &ZVGroupImageViewController::coverAction);
  moveItem_ = item("移动", &ZVGroupImageViewController::moveAction);
  const auto rename = item("修改组名", &ZVGroupImageViewController::modifyAction);
  const auto remove = item("删除分组", &ZVGroupImageViewController::deleteAction);
  for (const auto& own : {rename, remove}) own->setEnabled(currentGroup_->groupId() != kUngrouped);
  setBottomToolBarItems({coverItem_, flexibleSpaceBarButtonItem(), rename,
                         flexibleSpaceBarButtonItem(), moveItem_, flexibleSpaceBarButtonItem(),
                         remove});
}

void ZVGroupImageViewController::checkToolBarEnabled() {
  if (bottomToolBarItems().empty()) return;
  coverItem_->setEnabled(selectedSet().size() == 1);
  moveItem_->setEnabled(!selectedSet().isEmpty());
}

// --- Actions ---

void ZVGroupImageViewController::coverAction() {
  const auto cover = selectedSet().first().as<ZelvarFile>();
  if (!cover) return;
  const auto done = weakly([this](bool success) {
    if (success) setEditing(false);
  });
  ZVUIAlbumModifyFrontCoverAction::executeInViewController(*this, currentGroup_, cover, done);
}

void ZVGroupImageViewController::modifyAction() {
  const auto done = weakly([this](bool success) {
    if (!success) return;
    setEditing(false);
    setTitle(currentGroup_->groupName());
  });
  ZVUIAlbumNameModifyAction::executeInViewController(*this, currentGroup_, done);
}

void ZVGroupImageViewController::deleteAction() {
  const auto leave = weakly([this] {
    ui::NavigationController* const stack = navigationController();
    if (stack && stack->topPage() == this) stack->pop(true);
  });
  ZVUIAlbumDeleteAction::executeInViewController(*this, currentGroup_, [leave](bool success) {
    if (success) platform::Queue::main().after(kAfterToastSeconds, leave);
  });
}

void ZVGroupImageViewController::moveAction() {
  const ZelvarFileList pictures = actions::itemsOf<ZelvarFile>(selectedItems());
  if (pictures.isEmpty()) return;
  const auto chosen = weakly([this, pictures](const ZelvarGroupPtr& group) {
    selectedSet().clear();
    thumbReloadSelectedStyleAnimated(false);
    movePictureToAlbumGroup(pictures, group->groupId());
  });
  present(std::make_shared<ui::NavigationController>(
              std::make_shared<ZVGroupChooseViewController>(pictures, chosen),
              std::make_shared<ZVCustomNavigationBar>()),
          true);
}

void ZVGroupImageViewController::movePictureToAlbumGroup(const ZelvarFileList& pictures,
                                                         int64_t groupId) {
  const auto reload = weakly([this] {
    setEditing(false);
    startLoad(true);
  });
  const auto finished = [reload, groupId](const BatchedRun::Result& result) {
    if (result.firstError) {
      ZVMessageTip::error(result.failureText("移动照片失败", "部分照片移动失败"));
    } else {
      ZVMessageTip::success("移动照片成功");
    }
    platform::Queue::main().after(kAfterToastSeconds, [=] { postGroupListChanged(groupId); });
    reload();
  };
  ZVMessageTip::loading();
  std::vector<BatchedRun::Request> requests;
  for (const auto& batch : BatchedRun::split({pictures.begin(), pictures.end()}, kMostInRequest)) {
    requests.push_back([batch, from = currentGroup_->groupId(), groupId](BatchedRun::Done done) {
      base::shared<ZelvarSDK>()->movePicToGroup(actions::itemsOf<ZelvarFile>(batch), from, groupId,
                                                std::move(done));
    });
  }
  BatchedRun::start(std::move(requests), "移动照片失败：", finished);
}
