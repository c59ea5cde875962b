#pragma once

#include <QString>

/// The phone's model, network and lasting identifier, in the forms that reports want. Memory and
/// screen sizes are in ZVUtil. Any thread.
namespace device {

/// The model's name in the shops, or its identifier when it is not known.
QString getCurrentPlatform();
QString getLocalPlatformName();
bool isIPhone();
bool isIPodTouch();
bool isIPad();

/// The IPv4 address of the interface, or of the first one that is up; never the loopback. Null when
/// there is none.
QString getCurrentIPAddress(const QString& interface = {});
QString localWifiIPAddress();
bool networkAvailable();
bool activeWWAN();
bool activeWLAN();
/// Both null without Wi-Fi.
QString currentWifiName();
QString currentWifiAPMac();
/// "0a-1b-0c" for "A:1b:c".
QString formatWifiAPMac(const QString& address);

/// Six pairs of digits joined by "-", made once and kept in the defaults and in the keychain, so
/// that it outlives the loss of either. Null while it cannot be known.
QString wifiMacAddr();

}  // namespace device

/// "wifi", "3G/4G", or "unknow" without a network.
QString getNetworkType();
