#pragma once

#include <gmock/gmock.h>

#include "app/features/settings/me/ToolBoxTableViewController.h"
#include "app/shared/images/TZImageLoader.h"
#include "app/shared/screens/ThemeConstant.h"
#include "app/shared/views/bars/ZVCustomNavigationBar.h"
#include "app/testing/AppTest.h"
#include "platform/desk/testing/WebRecorder.h"
#include "platform/ui/pages/NavigationController.h"
#include "sdk/cloud/protocol/directory.pb.h"
#include "service/account/CloudCaller.h"

/// The Me tab alone in a navigation stack, with a browser that only takes notes.
class MeTabTest : public app::testing::AppTest {
 protected:
  using Fault = service::AccessFault;

  MeTabTest()
      : AppTest({.services = {}, .launched = [this] {
                   applyAppearance();
                   TZImageConfig::config();
                   desk::testing::WebRecorder::install(browser);
                 }}) {}

  /// Shows the tab anew, and taps these one after the other.
  void open(std::initializer_list<ui::Target> way = {}) {
    show<ToolBoxTableViewController>();
    for (const ui::Target& step : way) tap(step);
  }
  template <class Page>
  void show() {
    phone.run([&] {
      const auto own = std::make_shared<ui::NavigationController>(
          std::make_shared<Page>(), std::make_shared<ZVCustomNavigationBar>());
      phone.window().setRootController(own);
      stack = own.get();
    });
    rest();
  }
  /// Until answers have come and toasts have gone.
  void rest() { driver.wait(4); }
  void tap(const ui::Target& target) {
    driver.tap(target);
    rest();
  }
  void back() {
    phone.run([&] { stack->pop(true); });
    rest();
  }

  service::AccessFaults& faults() { return world.home.faults(); }
  /// From the root into the bin.
  void throwAway(const std::string& fileId, const std::string& dirkey = {}) {
    world.inCloud([&](service::CloudCaller& cloud) {
      zelvar::DiskDirFileBatchDeleteExMsgReq request;
      if (!fileId.empty()) request.add_files()->set_file_id(fileId);
      if (!dirkey.empty()) request.add_dirs()->set_dirkey(dirkey);
      for (auto& file : *request.mutable_files()) file.set_parent_dirkey(cloud.root());
      for (auto& dir : *request.mutable_dirs()) dir.set_parent_dirkey(cloud.root());
      cloud.ask<zelvar::DiskDirFileBatchDeleteExMsgRsp>(2509, request);
    });
  }
  /// Sets the clocks of phone and service forward.
  void skip(base::Millis time) {
    world.machine.setWallMs(world.machine.clock().wallMs() + time.count());
  }
  /// The file names on the screen, from the top.
  std::string shownFiles() { return driver.texts().filter(".txt").join(' ').toStdString(); }

  desk::testing::WebRecorder* browser = nullptr;
  ui::NavigationController* stack = nullptr;
};
