#pragma once

#include <QList>
#include <QSizeF>
#include <QString>

/// Facts of the phone in the forms that requests, reports and layouts want. Any thread, unless a
/// line says otherwise.
class ZVUtil {
 public:
  /// The hardware's model identifier, and its name in the shops.
  static QString getDeviceName();
  static QString deviceName() { return getDeviceName(); }
  static QString getDevicePlatform();
  /// The generation of the hardware as a small code.
  static int deviceType();
  static bool isUserDeviceLessThan(int code);
  static bool isLowDevice();

  static QString getOSName();
  static QString getOSVersion();
  static QString getSystemVersion();
  /// 9.32 for "9.3.2".
  static double systemVersion();
  static bool isUserSystemVersionLessThan(float version);
  static QString getAppVersion();
  static QString getBundleID();
  /// The developers' panel and their servers are for such a build alone.
  static bool isInternalBuild();

  /// Six pairs of digits, different on each phone and always the same on one.
  static QString getMacAddress();
  /// Made once; the same for the whole run.
  static QString getDeviceInfo();
  /// How the client names itself to every server.
  static QString getPUV();

  static uint64_t freeDiskSpace();
  /// With 64 MiB to spare.
  static bool isFreeDiskSpaceEnough(uint64_t size);
  /// In megabytes.
  static double availableMemory();
  static double usedMemory();
  static QString getUUID();

  /// The screens that phones have had, to recognise screenshots by.
  static QSizeF dimensionOfDeviceScreen(int type, double scale);
  static const QList<QSizeF>& deviceDimensions();
};

/// In points.
double getScreenHeight();
/// A height designed for a screen of 568 points, on this one.
double fitScreenH(double height);
