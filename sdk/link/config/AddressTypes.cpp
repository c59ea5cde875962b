#include "sdk/link/config/AddressTypes.h"

#include <arpa/inet.h>

const char* ToString(QelProtocol protocol) {
  switch (protocol) {
    case QelProtocol::Tcp:
      return "Tcp";
    case QelProtocol::Http:
      return "Http";
  }
  return "";
}

const char* ToString(QelIpType type) {
  switch (type) {
    case QelIpType::Unknow:
      return "Unknow";
    case QelIpType::Optimum:
      return "Optimum";
    case QelIpType::Redirect:
      return "Redirect";
    case QelIpType::Latest:
      return "Latest";
    case QelIpType::Dns:
      return "Dns";
    case QelIpType::Backup:
      return "Backup";
    case QelIpType::CDN:
      return "CDN";
    case QelIpType::Free:
      return "Free";
    case QelIpType::Latest4Wifi:
      return "Latest4Wifi";
    case QelIpType::DEV:
      return "DEV";
  }
  return "";
}

const char* ToString(QelIpStatus status) {
  switch (status) {
    case QelIpStatus::Init:
      return "Init";
    case QelIpStatus::InTry:
      return "InTry";
    case QelIpStatus::Success:
      return "Success";
    case QelIpStatus::Fail:
      return "Fail";
  }
  return "";
}

const char* ToString(QelAPNType apn) {
  switch (apn) {
    case QelAPNType::undefine:
      return "undefine";
    case QelAPNType::unknow:
      return "unknow";
    case QelAPNType::cmcc:
      return "cmcc";
    case QelAPNType::unicom:
      return "unicom";
    case QelAPNType::cmct:
      return "cmct";
    case QelAPNType::wifi:
      return "wifi";
  }
  return "";
}

bool isValidIp(const std::string& text) {
  in6_addr address;
  return inet_pton(AF_INET, text.c_str(), &address) == 1 ||
         inet_pton(AF_INET6, text.c_str(), &address) == 1;
}
