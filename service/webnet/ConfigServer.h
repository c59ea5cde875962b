#pragma once

#include <QJsonObject>

#include "base/net/HttpServer.h"
#include "platform/ciphers/RsaKey.h"
#include "service/common/ReportFolder.h"

namespace service {

/// The web view library's configuration (/huvios) and its usage reports (/ajax). Each request
/// brings its own Triple-DES key, wrapped. Any thread.
class ConfigServer {
 public:
  /// Phones resolve the domain and the hosts below it with the cloud's DNS server.
  ConfigServer(platform::RsaKey key, std::string domain, std::filesystem::path reports)
      : key_(std::move(key)), domain_(std::move(domain)), reports_(std::move(reports)) {}

  base::HttpResponse answer(const base::HttpRequest& request);

 private:
  QJsonObject configuration(int function) const;

  const platform::RsaKey key_;
  const std::string domain_;
  ReportFolder reports_;
};

}  // namespace service
