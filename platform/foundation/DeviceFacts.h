#pragma once

#include <QString>
#include <QTimeZone>
#include <optional>

namespace platform {

/// What the phone knows about itself. Ask afresh each time; copies stay as they were.
struct DeviceFacts {
  enum class Battery { unknown, unplugged, charging, full };

  QString name;   // as its owner calls it
  QString model;  // the hardware's
  QString systemName = "iOS";
  QString systemVersion = "10.3";
  bool isPad = false;
  int screenWidth = 375;  // in points; scale turns them into pixels
  int screenHeight = 667;
  double screenScale = 2;
  int orientation = 1;  // 1 to 4 upright and on each side, 5 and 6 lying flat
  uint64_t memoryBytes = 0;
  double batteryLevel = 1;
  Battery battery = Battery::unplugged;
  QTimeZone timeZone;

  /// Those of this machine.
  DeviceFacts();

  static DeviceFacts current();
  /// Changes what everybody reads from now on. To announce it as well, go through the event
  /// injector.
  static void set(const DeviceFacts& facts);
};

/// Free physical memory, and what this program takes; nullopt when the system does not tell.
std::optional<uint64_t> freeMemoryBytes();
std::optional<uint64_t> usedMemoryBytes();

/// Tells this phone from all others: a UUID made at the first start and kept for good. Also stands
/// wherever a hardware address would serve as identity.
QString deviceIdentifier();

}  // namespace platform
