#pragma once

#include <QRegularExpression>

#include "app/common/items/CloudItems.h"
#include "app/features/files/Routes.h"
#include "app/features/files/ZVTypeFrameViewController.h"
#include "app/features/files/directory/ZVDirectoryViewController.h"
#include "app/services/tasks/TaskStartup.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/screens/ThemeConstant.h"
#include "app/shared/views/bars/ZVCustomNavigationBar.h"
#include "app/shared/views/bars/ZVNavigationItem.h"
#include "app/testing/AppTest.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/TabBarController.h"
#include "service/account/CloudCaller.h"

inline const ui::Target kEdit = ui::picture("navbar_ic_check");
inline const ui::Target kPlus = ui::picture("navbar_ic_add");
inline const ui::Target kRowMenu = ui::picture("index_more");
inline const ui::Target kMore = ui::picture("navbar_ic_more_cd");
inline const ui::Target kDelete = ui::picture("bottombar_ic_dele");
inline const ui::Target kTitleArrow = ui::picture("dr_ic_index_down");

/// A tab bar with an empty first tab and the Files tab.
class FilesTabTest : public app::testing::AppTest {
 protected:
  FilesTabTest()
      : AppTest({.services = tasks::services, .launched = [] {
                   tasks::startTransfers();
                   applyAppearance();
                   ZVNavigationItem::install();
                   TZImageConfig::config();
                   files::addRoutes();
                 }}) {}

  /// Shows the Files tab, and in it this category.
  void open(const char* category = "全部") {
    phone.run([&] {
      const auto page = std::make_shared<ZVTypeFrameViewController>();
      const auto own = std::make_shared<ui::NavigationController>(
          page, std::make_shared<ZVCustomNavigationBar>());
      const auto bar = std::make_shared<ui::TabBarController>();
      own->tabBarItem()->setTitle("Files");
      bar->setPages({std::make_shared<ui::ViewController>(), own});
      bar->setSelectedIndex(1);
      phone.window().setRootController(bar);
      frame = page.get(), stack = own.get(), tabs = bar.get();
    });
    rest();
    tap(category);
  }
  /// Until answers have come and toasts have gone.
  void rest() { driver.wait(4); }
  void tap(const ui::Target& target) {
    driver.tap(target);
    rest();
  }
  void select(const std::vector<const char*>& names) {
    tap(kEdit);
    for (const char* name : names) driver.tap(name);
  }
  /// Moves the selection; the path starts below the root.
  void moveTo(const std::vector<const char*>& path) {
    tap(kMore);
    tap("移动");
    for (const char* folder : path) tap(folder);
    tap("移动");
  }
  /// Into the dialog that is open.
  void enterName(const QString& name) {
    driver.erase(20);
    driver.type(name);
    driver.tap("确定");
  }
  /// By the add sheet, which opens it. Gives its key.
  std::string makeFolder(const QString& name) {
    tap(kPlus);
    tap("文件夹");
    enterName(name);
    rest();
    return phone.get([&] { return openFolder().currentDir()->dirkey().toStdString(); });
  }
  ZVDirectoryViewController& openFolder() {
    return dynamic_cast<ZVDirectoryViewController&>(*stack->topPage());
  }
  void back() {
    phone.run([&] { stack->pop(true); });
    rest();
  }
  void pull() {
    for (int drag = 0; drag < 2; ++drag) {
      driver.drag({180, 260}, {180, 560}, 0.6);
      rest();
    }
  }
  /// Each is newer than the one before.
  void addFiles(const std::vector<const char*>& names, const std::string& folder = {}) {
    for (const char* name : names) {
      driver.wait(2);
      world.addFile(name, name, folder);
    }
  }
  void addNumbered(int count, const std::string& folder) {
    world.inCloud([&](service::CloudCaller& cloud) {
      for (int number = 1; number <= count; ++number) {
        cloud.addFile(folder, std::to_string(number) + ".txt", "text");
      }
    });
  }
  /// The file names on the screen, from the top.
  std::string shown() {
    return driver.texts().filter(QRegularExpression("\\.[a-z][a-z3]+$")).join(' ').toStdString();
  }

  ZVTypeFrameViewController* frame = nullptr;
  ui::NavigationController* stack = nullptr;
  ui::TabBarController* tabs = nullptr;
};
