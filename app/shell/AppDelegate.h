#pragma once

#include "app/shell/launch/Scenes.h"
#include "app/shell/launch/TransferServers.h"
#include "platform/events/ApplicationDelegate.h"
#include "platform/foundation/queues/Timer.h"

/// The spine of the app: starts everything in its order, and hands each event of the phone to
/// whoever owns it. On the main thread.
class AppDelegate final : public platform::ApplicationDelegate {
 public:
  /// Starts the app in this window, which outlives it. Once in a process.
  static void launch(ui::Window& window, const platform::LaunchOptions& options = {});

  void didFinishLaunchingWithOptions(const platform::LaunchOptions& options) override;
  void applicationWillResignActive() override;
  void applicationDidBecomeActive() override;
  void applicationWillEnterForeground() override;
  void applicationDidEnterBackground() override;
  void applicationWillTerminate() override;

  bool openURL(const platform::Url& url, const QVariantMap& options) override;
  void performActionForShortcutItem(const QString& type, const QVariantMap& info,
                                    const std::function<void(bool)>& done) override;

  void didRegisterForRemoteNotificationsWithDeviceToken(const QByteArray& token) override;
  void didFailToRegisterForRemoteNotificationsWithError(const platform::Error& error) override;
  void didReceiveRemoteNotification(const QVariantMap& payload) override;
  void didReceiveRemoteNotification(const QVariantMap& payload,
                                    const platform::FetchDone& done) override;
  void didReceiveLocalNotification(const platform::LocalNotification& notification) override;
  void performFetchWithCompletionHandler(const platform::FetchDone& done) override;

 private:
  /// All that waits for the crash-loop guard.
  void continueLaunch(const platform::LaunchOptions& options);

  std::shared_ptr<shell::Scenes> scenes_;
  const std::shared_ptr<shell::TransferServers> transferServers_ =
      std::make_shared<shell::TransferServers>();
  /// Runs in the background only: a desk has no system that wakes the app there.
  platform::Timer backgroundFetch_;
};
