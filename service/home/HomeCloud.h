#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "base/Deployment.h"
#include "service/access/AccessPort.h"
#include "service/home/CloudServers.h"

namespace service {

class WebNetServers;

/// The whole cloud at home on loopback, with everything that it keeps in one folder: data,
/// keys and the settings that clients read. A second start on the same folder finds them all.
class HomeCloud {
 public:
  /// Listens on the port of the last run, or on a free one when that is taken. Throws, with a text
  /// for the user, when another cloud runs on the folder or its database is lost.
  explicit HomeCloud(const std::filesystem::path& folder);
  ~HomeCloud();

  /// What a client has to know to reach this cloud; also written into the folder.
  const base::Deployment& deployment() const { return deployment_; }
  /// Writes one more setting for clients, or for the next start.
  void remember(const std::string& name, const std::string& value);
  static std::filesystem::path deploymentPath(const std::filesystem::path& folder);

  uint16_t port() const { return port_->port(); }
  Cloud& cloud() { return servers_->cloud(); }
  Content& content() { return servers_->content(); }
  AccessServer& access() { return servers_->access(); }
  LoginServer& login() { return servers_->login(); }
  const std::filesystem::path& folder() const { return folder_; }

 private:
  void listenForPhones();
  void save() const;
  std::optional<base::HttpResponse> answerHttp(const base::HttpRequest& request,
                                               base::Connection& connection);

  const std::filesystem::path folder_;
  const base::File lock_;
  base::Deployment deployment_;
  std::unique_ptr<CloudServers> servers_;
  std::unique_ptr<AccessPort> port_;
  std::unique_ptr<WebNetServers> webNet_;
};

}  // namespace service
