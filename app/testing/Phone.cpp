#include "app/testing/Phone.h"

#include <gtest/gtest.h>

#include <QDir>

#include "app/services/account/AccountStartup.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "app/testing/AccountSession.h"
#include "app/testing/World.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Folders.h"
#include "platform/net/NetworkFacts.h"
#include "platform/ui/pages/Alert.h"
#include "platform/ui/pages/NavigationController.h"

namespace app::testing {

Phone::Phone(World& world, PhoneOptions options)
    : world_(world),
      options_(std::move(options)),
      display_(world.machine, "phone", [this] { prepareProcess(); }) {
  launch();
  if (options_.signsIn) signIn(options_.user);
  if (options_.launched) run(options_.launched);
}

/// What the operating system gives a process: a disk and a network.
void Phone::prepareProcess() {
  platform::setRootFolder(QString::fromStdString(folder_.path().string()));
  platform::setDeployment(world_.home.deployment());
  world_.network->join();
  UploadTransport::setShared(world_.home.uploads(options_.transferFaults));
  platform::HttpClient::setSharedTransport(world_.home.downloads(options_.transferFaults));
  updateNetworkFacts();
}

void Phone::updateNetworkFacts() {
  auto facts = platform::NetworkFacts::current();
  facts.status = world_.isOnline() ? platform::NetworkFacts::wifi : platform::NetworkFacts::none;
  platform::NetworkFacts::set(facts);
}

/// The app's own start-up, up to the end of the automatic login.
void Phone::launch() {
  if (options_.app) return launchApp();
  const auto [resumed] = await<bool>([this](auto done) {
    ZVMessageTip::showNotified();
    account::startCloudAccess();
    const auto& session = base::shared<AccountSession>();
    session->start(options_.services ? options_.services() : ZVServiceManager::Services());
    session_ = session.get();
    ZVLoginManager::sharedInstance()->autoLogin(done);
  });
  if (resumed) waitUntil([this] { return isSignedIn(); }, "the automatic login");
}

/// Up to the first screen that waits for the user.
void Phone::launchApp() {
  run([this] {
    session_ = base::shared<AccountSession>().get();
    base::shared<AccountSession>()->watch();
    options_.app(window());
  });
  const bool isUp = driver().waitUntil([this] {
    return session_->isOpen() || ZVLoginManager::sharedInstance()->inLoginScene() ||
           !ui::Alert::open().empty();
  });
  if (!isUp) throw std::runtime_error("waited in vain for the app's first screen");
}

void Phone::signIn(uint64_t user) {
  std::string code;
  world_.home.run([&] {
    world_.home.cloud().addUser(user, "User " + std::to_string(user));
    code = world_.home.authorise(user);
  });
  run([&] {
    ZVLoginManager::sharedInstance()->loginWithGabbloCode(QString::fromStdString(code), {});
  });
  waitUntil([this] { return isSignedIn(); }, "the login");
}

void Phone::signOut() {
  run([] { ZVLoginManager::sharedInstance()->logoutWithTips(); });
  waitUntil([this] { return !isSignedIn(); }, "the logout");
}

bool Phone::isSignedIn() {
  return isRunning() && session_->isOpen();
}

void Phone::waitUntil(const std::function<bool()>& condition, const std::string& what) {
  if (!world_.machine.runUntil(condition, std::chrono::minutes(5))) {
    throw std::runtime_error("waited in vain for " + what);
  }
}

void Phone::start() {
  display_.start();
  launch();
  if (options_.launched) run(options_.launched);
}

void Phone::restart() {
  kill();
  start();
}

ui::ViewController& Phone::show(const std::function<ui::PagePtr()>& make) {
  ui::ViewController* shown = nullptr;
  display_.show([&] {
    const ui::PagePtr page = make();
    shown = page.get();
    return std::make_shared<ui::NavigationController>(page);
  });
  return *shown;
}

void Phone::screenshot(const QString& name) {
  driver().settle();
  const QString folder = qEnvironmentVariable("ZELVAR_SCREENSHOTS");
  if (folder.isEmpty()) return run([] { ui::Screen::main().picture(); });
  QDir().mkpath(folder);
  EXPECT_TRUE(driver().save(QDir(folder).filePath(name + ".png")));
}

}  // namespace app::testing
