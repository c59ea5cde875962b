#pragma once

#include <any>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

/// Hears notifications, on the thread that posts them. Whoever belongs to a task moves the work
/// there himself.
class Observer {
 public:
  virtual ~Observer() = default;

  /// The payload is empty or of the type that the notification's comment names.
  virtual void notify(const std::string& name, const std::any& payload) = 0;
  /// For log lines.
  virtual const char* observerName() const = 0;
};

/// A std::map<std::string, int> with "kQelStatus" (QelSessionManagerState) and
/// "kQelSessionException" (0 or 1).
inline const std::string QelConnectionStatusChanged = "QelConnectionStatusChanged";
inline const std::string QelSessionManagerBecomeAvailable = "QelSessionManagerBecomeAvailable";
/// The login has a new ticket key or token: requests that waited for it may go.
inline const std::string QelB2KeyIsReady = "QelB2KeyIsReady";
inline const std::string QelReachabilityChanged = "QelReachabilityChanged";
/// The new mode as std::string, or nothing.
inline const std::string QelAppRunmodeChanged = "QelAppRunmodeChanged";
/// A QelDnsResolved.
inline const std::string QelDnsResolveFinished = "QelDnsResolveFinished";
inline const std::string QelLoginStateChanged = "QelLoginStateChanged";

/// A host name and its address, empty when it does not resolve.
using QelDnsResolved = std::pair<std::string, std::string>;

/// How the managers of one link tell each other what happened. Any thread; observers are held
/// weakly and called in the order they came, without a lock.
class NotificationCenter {
 public:
  void addObserver(const std::shared_ptr<Observer>& observer, const std::string& name);
  /// Returns when every observer has been called.
  void postNotification(const std::string& name, const std::any& payload = {});

 private:
  std::mutex mutex_;
  std::map<std::string, std::vector<std::weak_ptr<Observer>>> observers_;
};
