#pragma once

#include <gmock/gmock.h>

#include <QFile>

#include "app/routes/TabPage.h"
#include "app/shell/Features.h"
#include "app/shell/testing/RealAppTest.h"
#include "platform/events/Application.h"
#include "platform/foundation/files/Files.h"
#include "platform/photos/PhotoLibrary.h"
#include "platform/ui/view/Label.h"
#include "sdk/link/facade/NewQelSdkHelper.h"

namespace app::testing {

using Events = std::vector<std::string>;

/// A page that shows its name.
class NamedPage : public ui::ViewController, public TabPage {
 public:
  NamedPage(const QString& name, Events& events) : name_(name), events_(events) {}

  void viewDidLoad() override {
    view()->setBackgroundColor(Qt::white);
    view()->add(std::make_shared<ui::Label>(name_))->setFrame({20, 200, 330, 40});
  }
  void tabBarControllerDidAgainSelected() override { events_.push_back("again"); }
  void showNewest() override { events_.push_back("newest"); }

 private:
  const QString name_;
  Events& events_;
};

/// The real shell, login and services around plain pages, so that no feature's screen matters.
class ShellTest : public ::testing::Test {
 protected:
  void SetUp() override { start(); }

  /// Changes the tables further, at every start of the app.
  virtual void amend(shell::Features&) {}

  void start(bool signsIn = true) {
    phone = &world.addPhone(realApp({.signsIn = signsIn}, [this] {
      platform::photos::PhotoLibrary::shared()->setAuthorization(
          platform::photos::Authorization::denied);
      shell::features().tabs = {{shell::Tab::recent, page("recent page")},
                                {shell::Tab::files, page("files page")},
                                {shell::Tab::photos, page("photos page")},
                                {shell::Tab::me, page("me page")}};
      amend(shell::features());
    }));
    driver().settle();
  }
  /// Up to the main screen, past the preload page.
  void restart() {
    phone->restart();
    driver().wait(3);
  }

  shell::PageMaker page(const QString& name) {
    return [this, name] { return std::make_shared<NamedPage>(name, events); };
  }
  const ui::Driver& driver() { return phone->driver(); }
  void onPhone(const std::function<void(platform::Application&)>& event) {
    phone->run([&] { event(*platform::Application::shared()); });
    driver().wait(1);
  }
  bool open(const QString& link) {
    bool isKnown = false;
    onPhone([&](auto& app) { isKnown = app.openUrl(platform::Url(link)); });
    return isKnown;
  }
  QByteArray log() {
    return phone->get([] {
      NewQelSdkHelper::sharedInstance()->flushLog();
      return *platform::files::read(NewQelSdkHelper::sharedInstance()->showLogFile());
    });
  }
  size_t requests(const std::string& command) { return world.home.faults().count(command); }
  Events takeEvents() { return std::exchange(events, {}); }

  Events events;
  World world;
  Phone* phone = nullptr;
};

}  // namespace app::testing
