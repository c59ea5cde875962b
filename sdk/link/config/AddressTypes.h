#pragma once

#include <cstdint>
#include <string>

/// How the link names what it knows of an access server's address. The numbers lie in config.xml
/// and travel in reports.

enum class QelProtocol : int32_t { Tcp = 0, Http = 1 };

/// Where an address came from.
enum class QelIpType : int32_t {
  Unknow = 0,
  Optimum = 1,
  Redirect = 2,
  Latest = 3,
  Dns = 4,
  Backup = 5,
  CDN = 6,
  Free = 7,
  Latest4Wifi = 8,
  DEV = 999,
};

enum class QelIpStatus : int32_t { Init = 0, InTry = 1, Success = 2, Fail = 3 };

/// The access network: a carrier, or Wi-Fi.
enum class QelAPNType : int32_t {
  undefine = -1,
  unknow = 0,
  cmcc = 1,
  unicom = 2,
  cmct = 3,
  wifi = 4,
};

enum class BackupIpType : int32_t { Access = 0, Report = 1, PicReport = 2 };

/// The names that logs and traces show; empty for values without one.
const char* ToString(QelProtocol protocol);
const char* ToString(QelIpType type);
const char* ToString(QelIpStatus status);
const char* ToString(QelAPNType apn);

/// An IPv4 or IPv6 address rather than a host name.
bool isValidIp(const std::string& text);
