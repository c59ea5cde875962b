#pragma once

#include <exception>

#include "sdk/chatapp/analytics/YELKGXOEvent.h"

/// The analytics inside the chat app's SDK: sessions, page views, events and errors, kept in SQLite
/// and uploaded in batches. Any thread: every call but getYELKGXOUDID() returns at once, and its
/// work runs on the engine's serial queue in the order of the calls. A call with a bad argument
/// does nothing. So do all while statEnable is off, and all but those on sessions and direct page
/// views before the start or once the online configuration has closed the kill switch.
class YELKGXO {
 public:
  using Options = YELKGXOOptions;
  using Args = YELKGXOCustomEvent::Args;
  using Props = YELKGXOCustomEvent::Props;

  static inline const QString kVersion = QStringLiteral("1.4.1");

  /// A second key is added to the first.
  static void startWithAppkey(const QString& appkey);
  /// When this SDK is older than expected: false, and it stays off for the life of the process.
  static bool startWithAppkey(const QString& appkey, const QString& checkedSdkVersion);
  /// Uploads stored events; -1 all of them.
  static void commitCachedStats(int count);
  /// Empty before the first start of an installation.
  static QString getYELKGXOUDID();

  /// Begins a session only when the last has timed out or was stopped.
  static void startNewSession(bool isRealTime = false);
  static void stopSession();

  /// The current page, whose view ends and begins again as the app leaves and comes back.
  static void trackPageViewBegin(const QString& page, const Options& options = {});
  static void trackPageViewEnd(const QString& page, const Options& options = {});
  static void trackDirectPageViewBegin(const QString& page, const Options& options = {});
  static void trackDirectPageViewEnd(const QString& page, const Options& options = {});

  /// A timed event ends by the id and the values with which it began.
  static void trackCustomEvent(const QString& id, const Args& args, const Options& options = {});
  static void trackCustomEventBegin(const QString& id, const Args& args,
                                    const Options& options = {});
  static void trackCustomEventEnd(const QString& id, const Args& args, const Options& options = {});
  static void trackCustomKeyValueEvent(const QString& id, const Props& props,
                                       const Options& options = {});
  static void trackCustomKeyValueEventBegin(const QString& id, const Props& props,
                                            const Options& options = {});
  static void trackCustomKeyValueEventEnd(const QString& id, const Props& props,
                                          const Options& options = {});

  static void trackError(const QString& error, const Options& options = {});
  static void trackException(const std::exception& exception, const QStringList& callStack = {},
                             const Options& options = {});

  static void reportKX(const QString& number, const Options& options = {});
  static void reportAccount(const QString& account, uint32_t type, const QString& ext,
                            const Options& options = {});
  static void reportAppMonitorStat(const YELKGXOAppMonitorStat& stat, const Options& options = {});
  static void trackGameUser(const QString& uid, const QString& world, const QString& level,
                            const Options& options = {});
};
