#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>

#include "base/Deployment.h"
#include "service/access/AccessServer.h"
#include "service/access/AlbumNews.h"
#include "service/account/Cloud.h"
#include "service/content/Content.h"
#include "service/login/LoginKeys.h"
#include "service/login/LoginServer.h"
#include "service/web/Web.h"

namespace service {

/// All servers of the cloud at home, put together on one folder. Knows requests, not sockets: the
/// cloud that people use and the one of simulations differ only in what carries them. Any thread.
class CloudServers {
 public:
  /// Writes all that clients need to reach a cloud at this address and its web pages, whose origin
  /// is "http://127.0.0.1:4711". Only the keys are missing.
  static void describe(base::Deployment& deployment, const std::string& host, uint16_t port,
                       const std::string& origin);

  /// Takes up what an earlier run left in the folder. The deployment is the clients' and complete.
  /// `durable` is what a success has to survive.
  CloudServers(const std::filesystem::path& folder, const base::Deployment& deployment,
               const LoginKeys& loginKeys, base::Durable durable);

  // What lies where in the folder.
  static std::filesystem::path contentFolder(const std::filesystem::path& folder) {
    return folder / "content";
  }
  static std::filesystem::path loginFolder(const std::filesystem::path& folder) {
    return folder / "login";
  }
  /// What signs the tickets. Written last, so it shows that all the rest has been there.
  static std::filesystem::path secretPath(const std::filesystem::path& folder) {
    return folder / "ticket-secret";
  }

  Cloud& cloud() { return *cloud_; }
  Content& content() { return *content_; }
  AccessServer& access() { return *access_; }
  LoginServer& login() { return *login_; }
  /// Everything that is reached by HTTP, apart from contents.
  Web& web() { return *web_; }

 private:
  void addPages();
  void addConsent();

  // The cloud unpacks archives with the content, and the content asks the cloud who may have it.
  std::unique_ptr<Content> content_;
  std::unique_ptr<Cloud> cloud_;
  std::unique_ptr<AccessServer> access_;
  std::unique_ptr<AlbumNews> albumNews_;
  std::unique_ptr<LoginServer> login_;
  std::unique_ptr<Web> web_;
};

}  // namespace service
