#pragma once

#include <QString>
#include <atomic>
#include <memory>
#include <vector>

/// Posted at the start of a sign-out, while every service still has its user.
inline const QString kZVNotificationDoorClosed = QStringLiteral("__kZVNotificationDoorClosed__");

/// A manager whose state lives from a user's sign-in to the sign-out. Called on main.
class ZVServiceProtocol {
 public:
  virtual ~ZVServiceProtocol() = default;
  virtual void willLogin() {}
  virtual void willLogout() = 0;
};

/// Tells every per-user service that a session begins or ends. On main, but for doorClosed().
class ZVServiceManager {
 public:
  using Services = std::vector<std::shared_ptr<ZVServiceProtocol>>;

  static const std::shared_ptr<ZVServiceManager>& sharedInstance();

  /// In the order of a sign-in; set by whoever puts the app together.
  void setServices(Services services) { services_ = std::move(services); }
  const Services& services() const { return services_; }

  void willLogin();
  /// The services that were set up last go first.
  void willLogout();
  /// From the start of a sign-out to the next sign-in.
  static bool doorClosed() { return sharedInstance()->doorClosed_; }

 private:
  Services services_;
  std::atomic<bool> doorClosed_ = false;
};
