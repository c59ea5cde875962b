#include "app/features/preview/tests/PreviewTest.h"

#include <fstream>

#include "app/common/NotificationNames.h"
#include "app/common/items/CloudItems.h"
#include "app/features/preview/Viewers.h"
#include "app/services/local/ZVLocalFileManager.h"
#include "app/services/tasks/TaskStartup.h"
#include "app/services/tasks/download/ZVDownloadManager.h"
#include "app/services/tasks/records/ZVDownloadTaskInfo.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/screens/ThemeConstant.h"
#include "platform/ui/view/Window.h"
#include "sdk/cloud/facade/ZelvarSDK.h"

class PreviewTest::List final : public ui::ViewController, public ZVContainerDataSource {
 public:
  explicit List(ZelvarFileList files) : files_(std::move(files)) {
    observer_.observe(kFileRemovedNotification, [this](const platform::Notification& note) {
      const auto removed = note.object.as<ZelvarItemList>();
      if (!removed) return;
      files_.removeIf([&](const ZelvarFilePtr& file) { return removed->first()->isEqual(*file); });
    });
  }
  int numberOfItemsInContainerViewController(ZVContainerViewController&) override {
    return static_cast<int>(files_.size());
  }
  ListItem previewItemAtIndexPath(ZVContainerViewController&, ui::IndexPath path) override {
    return files_.value(path.item);
  }

 private:
  ZelvarFileList files_;
  platform::Observer observer_{this};
};

std::string PreviewTest::contentOf(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) throw std::runtime_error("no file " + path);
  return {std::istreambuf_iterator<char>(file), {}};
}

PreviewTest::PreviewTest()
    : AppTest({.services = tasks::services, .launched = [] {
                 tasks::startTransfers();
                 applyAppearance();
                 TZImageConfig::config();
                 preview::start();
               }}) {}

void PreviewTest::TearDown() {
  phone.run([&] { container = nullptr; });
}

ZelvarFileList PreviewTest::rootFiles() {
  driver.waitUntil([] { return rootZelvarDir() != nullptr; });
  if (!world.isOnline()) return listed_;
  phone.run([&] {
    base::shared<ZelvarSDK>()->fetchDirFileList(
        rootZelvarDir()->dirkey(), [&](auto, ZelvarFileList files, auto...) { listed_ = files; });
  });
  driver.wait(2);  // the cache answers first, then the service
  std::ranges::sort(listed_, {}, &ZelvarFile::name);
  return listed_;
}

ZelvarFilePtr PreviewTest::fileNamed(const QString& name) {
  const ZelvarFileList files = rootFiles();
  return files.value(std::ranges::find(files, name, &ZelvarFile::name) - files.begin());
}

void PreviewTest::open(const QString& name) {
  list_ = &phone.show<List>(rootFiles());
  openOver(name);
}

void PreviewTest::openOver(const QString& name) {
  const auto index = std::ranges::find(listed_, name, &ZelvarFile::name) - listed_.begin();
  phone.run([&] {
    container = std::make_shared<ZVContainerViewController>();
    container->setDataSource(list_);
    container->setCurrentPreviewItemIndex(static_cast<int>(index));
    list_->navigationController()->push(container, true);
  });
  driver.wait(1);
}

void PreviewTest::close() {
  phone.run([&] { std::exchange(container, nullptr)->navigationController()->pop(false); });
  driver.wait(3);
}

void PreviewTest::download(const QString& name) {
  const ZelvarFilePtr file = fileNamed(name);
  phone.run([&] {
    ZVDownloadManager::sharedInstance()->startTask(std::make_shared<ZVDownloadTaskInfo>(file));
  });
  ASSERT_TRUE(driver.waitUntil([&] { return ZVLocalFileManager::hasLocalFile(*file); }, 60));
}

QColor PreviewTest::colorAt(QPointF point) {
  return phone.get([&] { return phone.window().picture(1).pixels().pixelColor(point.toPoint()); });
}

void PreviewTest::chooseFromMenu(const char* action) {
  driver.tap(ui::picture("navbar_ic_more_cd"));
  driver.settle();
  phone.screenshot("preview-menu");
  driver.tap(action);
  driver.settle();
}
