#pragma once

#include <QMap>
#include <QStringList>
#include <atomic>
#include <memory>
#include <mutex>

/// What the plug-in of the Unity game engine sets. Any thread. The app does not use it yet.
class Unity {
 public:
  static const std::shared_ptr<Unity>& sharedInstance();

  /// Installs the crash reporter.
  void initSDK(const QString& appKey);
  /// The function of a game object that the plug-in calls under the key. All three are needed.
  void addCallback(const QString& function, const QString& gameObject, const QString& key);
  /// The game object and its function; empty for an unknown key.
  QStringList callbackForKey(const QString& key) const;

  /// Whether an exception of the game's scripts ends the process.
  bool crashAutoThrow() const { return crashAutoThrow_; }
  void setCrashAutoThrow(bool ends) { crashAutoThrow_ = ends; }

 private:
  mutable std::mutex mutex_;
  QMap<QString, QStringList> callbacks_;
  std::atomic<bool> crashAutoThrow_ = false;
};
