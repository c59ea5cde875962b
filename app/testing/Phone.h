#pragma once

#include "app/services/account/ZVServiceManager.h"
#include "base/testing/TempFolder.h"
#include "platform/ui/testing/Phone.h"
#include "service/simulated/SimulatedHome.h"

namespace app::testing {

class AccountSession;
class World;

struct PhoneOptions {
  uint64_t user = service::SimulatedHome::kUser;
  /// Of a hundred upload and download requests, so many meet a random fault.
  unsigned transferFaults = 0;
  /// The first start signs the user in, through the chat app. Later ones resume whoever is.
  bool signsIn = true;
  /// Per-user services beside the account's own, made at every start inside the process.
  std::function<ZVServiceManager::Services()> services;
  /// Runs last at every start, inside the process: registers routes, starts managers.
  base::Block launched;
  /// Starts a whole app in the window, in place of the account alone and `services`: realApp() of
  /// app/shell/testing.
  std::function<void(ui::Window&)> app;
};

/// A phone of a World: its own folder, which outlives a kill, and a process on the world's network.
/// Drive it from the test's thread; the app's code runs inside run().
class Phone {
 public:
  Phone(World& world, PhoneOptions options);

  uint64_t user() const { return options_.user; }
  const std::filesystem::path& folder() const { return folder_.path(); }
  const ui::Driver& driver() const { return display_.driver; }
  ui::Window& window() { return display_.window(); }

  /// On the main queue; returns when the block has ended.
  void run(const base::Block& block) { display_.run(block); }
  /// The same, with the block's result.
  template <class Block>
  auto get(const Block& block) {
    std::optional<decltype(block())> result;
    run([&] { result.emplace(block()); });
    return std::move(*result);
  }

  /// Makes the page and shows it as the root of a navigation stack. The window keeps it alive.
  template <class Page, class... Arguments>
  Page& show(Arguments... arguments) {
    return static_cast<Page&>(show([&] { return std::make_shared<Page>(arguments...); }));
  }
  ui::ViewController& show(const std::function<ui::PagePtr()>& make);

  /// Both return when the per-user services have been told, and throw when that never happens.
  void signIn(uint64_t user);
  void signOut();
  bool isSignedIn();

  /// Calls `ask` on main with a callback, and runs the machine until that is called. Gives the
  /// arguments of its first call; throws when there is none.
  ///
  ///   auto [dir, error] = phone.await<ZelvarDirPtr, Error>([&](auto done) { createDir(..., done);
  ///   });
  template <class... Results, class Ask>
  std::tuple<Results...> await(const Ask& ask) {
    const auto results = std::make_shared<std::optional<std::tuple<Results...>>>();
    run([&] {
      ask([results](Results... given) {
        if (!*results) results->emplace(std::move(given)...);
      });
    });
    waitUntil([&] { return results->has_value(); }, "an answer");
    return **results;
  }

  /// Ends the process where it stands; only what it had written to its folder stays.
  void kill() { display_.kill(); }
  void start();
  void restart();
  bool isRunning() const { return display_.isRunning(); }

  /// Saves a picture at the real window's scale as NAME.png in the folder that ZELVAR_SCREENSHOTS
  /// names. Without that variable it is only painted.
  void screenshot(const QString& name);

 private:
  friend class World;

  void prepareProcess();
  void updateNetworkFacts();
  void launch();
  void launchApp();
  void waitUntil(const std::function<bool()>& condition, const std::string& what);

  World& world_;
  const PhoneOptions options_;
  const base::testing::TempFolder folder_;
  /// Of the running process.
  const AccountSession* session_ = nullptr;
  ui::testing::Phone display_;
};

}  // namespace app::testing
