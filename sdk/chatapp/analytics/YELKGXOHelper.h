#pragma once

#include <QVariant>
#include <atomic>
#include <memory>
#include <optional>

#include "sdk/chatapp/analytics/Records.h"

/// What events tell about the device and its user, and the kill switch of the online
/// configuration. Any thread, but for getUser().
class YELKGXOHelper {
 public:
  static const std::shared_ptr<YELKGXOHelper>& getInstance();
  YELKGXOHelper();

  /// As it was at the start.
  const YELKGXOEnv& getEnv() const { return env_; }
  /// Brought up to date with the day and the app's version; none without a database. On the
  /// engine's queue, which waits for the store the first time.
  std::optional<YELKGXOUser> getUser();
  QString getMacAddress() const;
  /// The Wi-Fi network, as JSON.
  static QString fetchSSIDInfo();

  bool checkYELKGXOEnable() const;
  void setYELKGXOEnableFlag(bool isEnabled) { isEnabled_ = isEnabled; }

  /// A token that the maker's apps share; "0" while there is none.
  static QString getMid();
  static void saveMid(const QString& mid);

 private:
  const YELKGXOEnv env_;
  std::optional<YELKGXOUser> user_;
  std::atomic<bool> isEnabled_ = false;
};

/// Small texts on the pasteboard that the maker's apps share. Any thread.
class YELKGXOPasteboard {
 public:
  static void set(const QString& type, const QString& value);
  /// Null when missing.
  static QString get(const QString& type);
  /// "a.b" for the bundle "a.b.c".
  static QString getCompanyDomain();
};

/// Archived values in the keychain. Any thread.
class YELKGXOKeyChain {
 public:
  static bool save(const QString& key, const QVariant& value);
  /// Invalid when missing or damaged.
  static QVariant load(const QString& key);
  static bool remove(const QString& key);
};
