#include "app/testing/Phone.h"

#include <gtest/gtest.h>

#include <QDir>

#include "app/testing/World.h"
#include "platform/foundation/Folders.h"
#include "platform/net/NetworkFacts.h"
#include "platform/ui/pages/NavigationController.h"

namespace app::testing {

Phone::Phone(World& world, PhoneOptions options)
    : world_(world),
      options_(std::move(options)),
      display_(world.machine, "phone", [this] { prepareProcess(); }) {
  launch();
}

/// What the operating system gives a process: a disk and a network.
void Phone::prepareProcess() {
  platform::setRootFolder(QString::fromStdString(folder_.path().string()));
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

/// The app's own start-up.
void Phone::launch() {
  if (options_.launched) run(options_.launched);
}

void Phone::start() {
  display_.start();
  launch();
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
