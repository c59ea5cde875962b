#include "platform/events/Application.h"

#include <time.h>

#include "base/Digest.h"
#include "base/Log.h"
#include "base/Process.h"
#include "platform/events/HandedFiles.h"
#include "platform/events/LocalNotifications.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/foundation/text/Text.h"

namespace platform {
namespace {

/// The folder in which the files of other programs arrive.
struct Inbox {
  static QString freePathFor(const QString& name) {
    const QString inbox = documentsFolder() + "/Inbox/";
    files::createFolder(inbox);
    const QString extension = pathExtension(name);
    QString own = inbox + name;
    for (int number = 1; files::exists(own); ++number) {
      own = inbox + withoutPathExtension(name) + '-' + QString::number(number) +
            (extension.isEmpty() ? QString() : '.' + extension);
    }
    return own;
  }

  /// A copy may take minutes; one at a time, so that no two take the same name.
  const Queue queue{"Inbox"};
};

}  // namespace

const std::shared_ptr<Application>& Application::shared() {
  return base::shared<Application>();
}

std::shared_ptr<ApplicationDelegate> Application::delegate() const {
  const auto delegate = delegate_.lock();
  return delegate ? delegate : std::make_shared<ApplicationDelegate>();
}

void Application::tell(Event event, const QString& notification) {
  ((*delegate()).*event)();
  NotificationCenter::shared()->post(notification);
}

void Application::launch(const LaunchOptions& options) {
  delegate()->didFinishLaunchingWithOptions(options);
  becomeActive();
  LocalNotifications::shared()->deliverDue();
}

void Application::resignActive() {
  if (state_ != State::active) return;
  tell(&ApplicationDelegate::applicationWillResignActive, kApplicationWillResignActive);
  state_ = State::inactive;
}

void Application::becomeActive() {
  if (state_ != State::inactive) return;
  state_ = State::active;
  tell(&ApplicationDelegate::applicationDidBecomeActive, kApplicationDidBecomeActive);
}

void Application::enterBackground() {
  resignActive();
  if (state_ == State::background) return;
  state_ = State::background;
  backgroundTasks_.setInBackground(true);
  tell(&ApplicationDelegate::applicationDidEnterBackground, kApplicationDidEnterBackground);
}

void Application::enterForeground() {
  if (state_ == State::background) comeBack({});
}

bool Application::comeBack(const Url& url) {
  checkTimeZone();
  tell(&ApplicationDelegate::applicationWillEnterForeground, kApplicationWillEnterForeground);
  backgroundTasks_.setInBackground(false);
  state_ = State::inactive;
  const bool isKnown = url.isValid() && delegate()->openURL(url, {});
  becomeActive();
  return isKnown;
}

void Application::terminate() {
  if (std::exchange(terminated_, true)) return;
  tell(&ApplicationDelegate::applicationWillTerminate, kApplicationWillTerminate);
}

bool Application::openUrl(const Url& url) {
  return state_ == State::background ? comeBack(url) : delegate()->openURL(url, {});
}

bool Application::openFile(const QString& path) {
  if (!files::exists(path)) return false;
  NotificationCenter::shared()->post(kFileIsBeingReceived);
  base::shared<Inbox>()->queue.async([path] {
    const QString own = Inbox::freePathFor(lastPathComponent(path));
    if (!files::copy(path, own)) {
      base::logError("Application", "a file that was handed over cannot be copied");
      return NotificationCenter::shared()->postLater(
          kFileWasNotReceived, nullptr,
          QVariantMap{{"name", lastPathComponent(path)}, {"isFolder", files::isFolder(path)}});
    }
    Queue::main().async([own] { shared()->openUrl(Url::fromFile(own)); });
  });
  return true;
}

void Application::performShortcut(const QString& type, const QVariantMap& info) {
  delegate()->performActionForShortcutItem(type, info, [](bool) {});
}

void Application::registerForRemoteNotifications() {
  Queue::main().async([] {
    const auto self = shared();
    if (self->pushToken_) {
      self->delegate()->didRegisterForRemoteNotificationsWithDeviceToken(*self->pushToken_);
    } else {
      self->delegate()->didFailToRegisterForRemoteNotificationsWithError(
          {"PushErrorDomain", 3010, "no push service", {}});
    }
  });
}

void Application::receivePush(const QVariantMap& payload) {
  delegate()->didReceiveRemoteNotification(payload);
}

void Application::receiveSilentPush(const QVariantMap& payload) {
  delegate()->didReceiveRemoteNotification(payload, [](FetchResult) {});
}

void Application::receiveLocalNotification(const LocalNotification& notification) {
  enterForeground();
  delegate()->didReceiveLocalNotification(notification);
}

void Application::fetchInBackground() {
  delegate()->performFetchWithCompletionHandler([](FetchResult) {});
}

void Application::warnOfMemory() {
  NotificationCenter::shared()->post(kApplicationDidReceiveMemoryWarning);
}

void Application::interruptAudio(bool begins) {
  NotificationCenter::shared()->post(kAudioInterruption, nullptr,
                                     QVariantMap{{"type", begins ? 1 : 0}});
}

void Application::changeDevice(const DeviceFacts& facts) {
  DeviceFacts::set(facts);
  NotificationCenter::shared()->post(kDeviceFactsChanged);
}

void Application::checkTimeZone() {
  const QTimeZone zone = QTimeZone::systemTimeZone();
  if (zone == systemZone_) return;
  systemZone_ = zone;
  ::tzset();  // localtime_r() stays with the old one
  DeviceFacts facts = DeviceFacts::current();
  facts.timeZone = zone;
  changeDevice(facts);
}

}  // namespace platform
