#pragma once

#include <mutex>

#include "sdk/login/store/AuthexConfig.h"
#include "sdk/login/store/device/LoginDevice.h"

/// The 16 bytes by which the login server tells devices apart. They lie in the configuration and on
/// a pasteboard, so that they outlive the app and are the same in all apps of the maker. Any
/// thread.
class DeviceGuid {
 public:
  enum Source : uint8_t { config = 1, pasteboard = 2, macAddress = 17, vendor = 19, random = 20 };

  /// How the GUID was found at the start.
  struct Flags {
    uint8_t cIsNew = 0;      // there was no configuration
    uint8_t cIsDiff = 0;     // the device would give another GUID today
    uint8_t cIsGetGuid = 0;  // the device has an identifier
    uint8_t cGUIDSrc = 0;
    uint8_t cDevChgFlag = 0;  // 8: the identifier is not that of the last run
  };

  DeviceGuid(const LoginDevice& device, AuthexConfig& config, ReadFailures& failures);

  QByteArray guid() const;
  const Flags& flags() const { return flags_; }
  /// Takes over the GUID of the app that handed us a login. False unless it has 16 bytes.
  bool replace(const QByteArray& guid);

 private:
  void genGuid(const LoginDevice& device, ReadFailures& failures);
  void checkDevice(const LoginDevice& device);

  AuthexConfig& config_;
  Flags flags_;
  mutable std::mutex mutex_;
  QByteArray guid_;
};
