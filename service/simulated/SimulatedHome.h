#pragma once

#include <memory>
#include <vector>

#include "base/Deployment.h"
#include "base/Simulation.h"
#include "base/testing/TempFolder.h"
#include "platform/net/HttpClient.h"
#include "sdk/runtime/testing/SimulatedNetwork.h"
#include "sdk/transfer/upload/UploadTransport.h"
#include "service/access/testing/AccessFaults.h"
#include "service/home/CloudServers.h"
#include "service/login/testing/LoginFaults.h"

namespace service {

/// The cloud at home as a program of a simulated machine, on one address of its network. It can be
/// killed at any moment and started again on what it had on its disk. Drive it from the test.
class SimulatedHome {
 public:
  static constexpr uint64_t kUser = 700'100;
  static constexpr const char* kPhone = "13800000000";

  SimulatedHome(base::Simulation& machine, std::shared_ptr<runtime::SimulatedNetwork> network);
  ~SimulatedHome();

  void start();
  void kill();
  /// Into or out of folder(), in place of what was there, while the cloud is down.
  void copyCloud(const std::filesystem::path& from, const std::filesystem::path& to);

  static base::Deployment deployment();
  /// A new authorisation of the chat app; empty while the cloud is down.
  std::string authorise(uint64_t user = kUser) const;
  /// Where the cloud keeps its files.
  const std::filesystem::path& folder() const { return folder_.path(); }
  /// Of kUser.
  const QString& password() const { return password_; }
  /// Carry the transfers of the program that calls; of a hundred so many meet a fault.
  std::shared_ptr<UploadTransport> uploads(unsigned faults);
  std::shared_ptr<platform::HttpTransport> downloads(unsigned faults);
  /// What the cloud knows, told by itself.
  service::Cloud& cloud() { return servers_->cloud(); }
  service::AccessServer& access() { return servers_->access(); }
  service::LoginServer& login() { return servers_->login(); }
  /// What the phones have asked the access server for since the cloud has started, and how both
  /// servers are to misbehave until it ends.
  AccessFaults& faults() { return faults_->access; }
  LoginFaults& loginFaults() { return faults_->login; }
  service::Content& content() { return servers_->content(); }
  /// A test may replace a service with add().
  service::Web& web() { return servers_->web(); }
  /// Runs the block in the cloud's process, as everything must that reads its clock.
  void run(const base::Block& block) { machine_.call(program_, block); }

 private:
  struct Faults {
    Faults(CloudServers& servers, const std::string& ticketSecret);
    AccessFaults access;
    LoginFaults login;
  };
  class Line;
  class Uploads;
  class Downloads;

  base::Simulation& machine_;
  const std::shared_ptr<runtime::SimulatedNetwork> network_;
  const base::testing::TempFolder folder_;
  base::Simulation::Program program_;
  /// Of the present run; null while the cloud is down.
  std::shared_ptr<CloudServers> servers_;
  std::shared_ptr<Faults> faults_;
  std::vector<std::weak_ptr<Line>> lines_;
  QString password_;
};

}  // namespace service
