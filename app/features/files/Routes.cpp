#include "app/features/files/Routes.h"

#include <algorithm>

#include "app/common/items/CloudItems.h"
#include "app/features/files/ZVTypeFrameViewController.h"
#include "app/features/files/directory/ZVDirectoryViewController.h"
#include "app/routes/Folder.h"
#include "app/routes/FolderChooser.h"
#include "app/routes/Routes.h"
#include "app/shared/actions/UploadChooseDirectoryViewController.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/TabBarController.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

namespace files {
namespace {

/// As the cache knows it, else as the route does.
ZelvarDirPtr dirOf(const route::Folder& folder) {
  const ZelvarDirPtr cached = base::shared<ZelvarSDK>()->getDir(folder.dirkey);
  if (cached && !cached->name().isEmpty()) return cached;
  const auto dir = std::make_shared<ZelvarDir>();
  dir->setDirkey(folder.dirkey);
  dir->setName(folder.name);
  return dir;
}

/// From below the root down to the folder itself; empty for the root.
ZelvarDirList pathTo(const route::Folder& folder) {
  const ZelvarDirPtr root = rootZelvarDir();
  if (root && root->dirkey() == folder.dirkey) return {};
  ZelvarDirList path = base::shared<ZelvarSDK>()->getDirFullParent(folder.dirkey);
  const auto isRoot = [&](const ZelvarDirPtr& dir) { return root && dir->isEqual(*root); };
  if (const auto found = std::ranges::find_if(path, isRoot); found != path.end()) {
    path.erase(path.begin(), found + 1);
  }
  return path.isEmpty() ? ZelvarDirList{dirOf(folder)} : path;
}

/// Also from a page that one of the tabs presents.
ui::TabBarController* tabsAround(ui::ViewController* page) {
  for (; page; page = page->parent() ? page->parent() : page->presenting()) {
    if (auto* tabs = dynamic_cast<ui::TabBarController*>(page)) return tabs;
  }
  return nullptr;
}

/// Null when no tab has it.
ZVTypeFrameViewController* selectFilesTab(ui::TabBarController& tabs) {
  for (int index = 0; index < std::ssize(tabs.pages()); ++index) {
    auto* const stack = dynamic_cast<ui::NavigationController*>(tabs.pages()[index].get());
    if (!stack || stack->pages().empty()) continue;
    if (auto* const frame = dynamic_cast<ZVTypeFrameViewController*>(stack->pages()[0].get())) {
      stack->popToRoot(false);
      tabs.setSelectedIndex(index);
      return frame;
    }
  }
  return nullptr;
}

void jumpToDir(ui::ViewController& from, ZelvarDirList path, bool showsNewest) {
  const auto caller = ui::strong(&from);  // it may be among the pages that go
  ui::TabBarController* const tabs = tabsAround(&from);
  ZVTypeFrameViewController* const frame = tabs ? selectFilesTab(*tabs) : nullptr;
  if (!frame) return;
  if (frame->presented()) frame->dismiss(false);  // the search
  frame->setActiveIndex(0);
  if (showsNewest && path.isEmpty()) frame->currentViewController()->showNewest();
  frame->currentViewController()->startLoad(true);  // the folder may be a new one

  if (path.isEmpty()) return;
  const auto last = std::make_shared<ZVDirectoryViewController>(path.takeLast());
  if (showsNewest) last->showNewest();
  std::vector<ui::PagePtr> pages{ui::strong(frame)};
  for (const ZelvarDirPtr& dir : path) {
    pages.push_back(std::make_shared<ZVDirectoryViewController>(dir));
  }
  frame->navigationController()->setPages(std::move(pages), false);
  frame->navigationController()->push(last, true);
}

/// The cache may be busy.
void openFolder(ui::ViewController& from, const route::Folder& folder) {
  const auto open = platform::onMain(from.weakly([&from, folder](const ZelvarDirList& path) {
    folder.inFilesTab ? jumpToDir(from, path, folder.showsNewest)
                      : ZVDirectoryViewController::push(path.last(), from);
  }));
  platform::Queue::global().async(
      [folder, open] { open(folder.inFilesTab ? pathTo(folder) : ZelvarDirList{dirOf(folder)}); });
}

/// Answers the choosers, which hold it.
class FolderChoice final : public UploadChooseDirectoryViewControllerDelegate {
 public:
  explicit FolderChoice(route::FolderChooser route) : route_(std::move(route)) {}

  void didCancel(UploadChooseDirectoryViewController& chooser) override { chooser.dismiss(true); }
  void didConfirmChoose(UploadChooseDirectoryViewController& chooser,
                        const ZelvarDirPtr& dir) override {
    route_.chosen(dir);
    chooser.dismiss(true);
  }

 private:
  const route::FolderChooser route_;
};

void chooseFolder(ui::ViewController& from, const route::FolderChooser& route) {
  const auto choice = std::make_shared<FolderChoice>(route);
  from.present(UploadChooseDirectoryViewController::inNavigation(
                   {.delegate = choice,
                    .confirmTitle = route.confirmTitle,
                    .userInfo = {{"choice", QVariant::fromValue(choice)}}}),
               true);
}

}  // namespace

void addRoutes() {
  routes::add<route::Folder>(openFolder);
  routes::add<route::FolderChooser>(chooseFolder);
}

}  // namespace files
