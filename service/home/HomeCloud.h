#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "base/Deployment.h"
#include "service/access/PhoneProtocols.h"
#include "service/home/CloudServers.h"

namespace service {

class WebNetServers;

/// The whole cloud at home, with everything that it keeps in one folder: data, keys and the
/// settings that clients read. A second start on the same folder finds them all. Phones come
/// through a socket in the folder, which only its user may enter. On a loopback port a browser gets
/// pages, and nobody anything else.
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

  uint16_t port() const { return port_; }
  Cloud& cloud() { return servers_->cloud(); }
  Content& content() { return servers_->content(); }
  AccessServer& access() { return servers_->access(); }
  LoginServer& login() { return servers_->login(); }
  const std::filesystem::path& folder() const { return folder_; }

 private:
  void addToWeb();
  void listenForPhones();
  void serveBrowser(base::Connection& connection);
  void save() const;

  const std::filesystem::path folder_;
  /// On the folder itself: a file in it could be deleted, and a second cloud would destroy what
  /// this one is writing.
  const base::File lock_;
  /// On a file in it, as earlier versions have it, and as other machines see it on a network drive.
  const base::File fileLock_;
  base::Deployment deployment_;
  uint16_t port_ = 0;
  std::unique_ptr<CloudServers> servers_;
  std::unique_ptr<WebNetServers> webNet_;
  std::unique_ptr<PhoneProtocols> protocols_;
  std::unique_ptr<base::LoopbackServer> browsers_;  // holds the port as long as phones may come
  std::unique_ptr<base::LoopbackServer> phones_;
};

}  // namespace service
