#pragma once

#include <QString>

namespace webnet {

/// Seconds since 1970.
double nowSeconds();
/// A text of the deployment's settings below "webnet."; empty when missing.
QString setting(const char* name);

/// What the library tells its servers about the device and the app. Any thread.
namespace RXInfo {

/// The client identification string.
QString PUVForV23();
/// A desk has no advertising identifier: all zeros, as with limited tracking.
QString IDFA();
QString IDFV();
QString APPN();
QString APPV();

/// Each stays what it was at its first use.
QString getLatestCachedUUID();
QString getNrvVendorIdSafety();
QString getDeviceIdSafety();

/// The access point's hardware address as a number; 0 without one.
int64_t getWifiAddress();
/// What phones give their apps in place of the real one.
QString getMacAddress();

}  // namespace RXInfo
}  // namespace webnet
