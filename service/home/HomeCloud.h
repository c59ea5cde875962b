#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "base/Deployment.h"
#include "service/access/AccessPort.h"
#include "service/access/AccessServer.h"
#include "service/account/Cloud.h"
#include "service/content/Content.h"
#include "service/home/Control.h"
#include "service/web/Web.h"

namespace service {

class LoginServer;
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
  Cloud& cloud() { return *cloud_; }
  Content& content() { return *content_; }
  AccessServer& access() { return *access_; }
  LoginServer& login() { return *login_; }
  const std::filesystem::path& folder() const { return folder_; }

 private:
  void describe(uint16_t port);
  void save() const;
  std::optional<base::HttpResponse> answerHttp(const base::HttpRequest& request,
                                               base::Connection& connection);

  const std::filesystem::path folder_;
  const base::File lock_;
  base::Deployment deployment_;
  // The cloud unpacks archives with the content, and the content asks the cloud who may have it.
  std::unique_ptr<Content> content_;
  std::unique_ptr<Cloud> cloud_;
  std::unique_ptr<AccessServer> access_;
  std::unique_ptr<Web> web_;
  std::unique_ptr<LoginServer> login_;
  std::unique_ptr<Control> control_;
  std::unique_ptr<AccessPort> port_;
  std::unique_ptr<WebNetServers> webNet_;
};

}  // namespace service
