#pragma once

#include <QMap>
#include <QStringList>
#include <optional>
#include <variant>

#include "sdk/chatapp/analytics/Records.h"

// The kinds of analytics events, each with the number by which the server knows it.

struct YELKGXOPageView {
  static constexpr int kType = 1;
  QString page;
  QString refer;
  uint32_t duration = 0;
};

/// Announces a session, with the environment.
struct YELKGXOSessionEnv {
  static constexpr int kType = 2;
};

struct YELKGXOErrorEvent {
  static constexpr int kType = 3;
  QString error;
  /// 1 for an exception.
  uint32_t attr = 0;
  QString availableMemory;
  QString freeDiskSpace;
  QString processName;
};

struct YELKGXOCustomEvent {
  using Args = std::optional<QStringList>;
  using Props = std::optional<QMap<QString, QString>>;
  static constexpr int kType = 1000;
  QString eventID;
  Args args;
  Props kvs;
  uint32_t duration = 0;
};

/// These two carry the messenger number and the account that the configuration holds.
struct YELKGXOAdditionEvent {
  static constexpr int kType = 1001;
};

struct YELKGXOAccountEvent {
  static constexpr int kType = 1001;
};

struct YELKGXOMonitorStatEvent {
  static constexpr int kType = 1002;
  YELKGXOAppMonitorStat stat;
};

struct YELKGXOGameUserEvent {
  static constexpr int kType = 1003;
  QString uid;
  QString world;
  QString level;
};

struct YELKGXOTestSpeedEvent {
  static constexpr int kType = 1004;
  QString sp;
  QString op;
  QString cn;
};

/// How one event is reported.
struct YELKGXOOptions {
  /// In place of the configured one.
  QString appkey;
  /// Sent at once, whatever the strategy.
  bool isRealTime = false;
};

/// One fact that the analytics has recorded.
struct YELKGXOEvent {
  using Kind = std::variant<YELKGXOPageView, YELKGXOSessionEnv, YELKGXOErrorEvent,
                            YELKGXOCustomEvent, YELKGXOAdditionEvent, YELKGXOAccountEvent,
                            YELKGXOMonitorStatEvent, YELKGXOGameUserEvent, YELKGXOTestSpeedEvent>;
  Kind kind;
  uint32_t sid = 0;
  /// Seconds since 1970.
  uint32_t ts = 0;
  YELKGXOOptions options;

  int getType() const;
  /// With the configuration, the user and the network of this moment. On the engine's queue.
  QString toJsonString(int64_t sequenceNumber) const;
};
