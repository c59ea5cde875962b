#pragma once

#include <QByteArray>
#include <QString>

#include "sdk/login/store/ReadFailures.h"

/// What login packets and reports tell about the phone, the app and the SDK. Read once, at the
/// start; never changes.
struct LoginDevice {
  explicit LoginDevice(ReadFailures& failures);

  QString devType;
  QString devName;
  QString osName;
  QString iosVer;
  /// The first IPv4 address that is not this machine's loopback; null and 0 without one.
  QString ipStr;
  uint32_t clientIp = 0;  // in network byte order

  /// The text from which the GUID is computed, and where it comes from.
  QString identifier;
  bool identifierIsMac = false;
  /// MD5 digests; null where the system does not tell.
  QByteArray sVendorID;
  QByteArray sMacInfo;

  /// Of the app's bundle; of longer texts the last 32 characters.
  QString appBundleShortVersionString;
  QString appBundleVersion;
  QString appMainBundleIndentify;
  QString appDisplayName;

  static constexpr uint32_t authexBigVer = 5;
  const QString authexIosSdkVer = QStringLiteral("5.3.4.1553");
  const QString authexBuildTime = QStringLiteral("May 18 2016 19:51:41");
};
