#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "base/Deployment.h"
#include "base/testing/TempFolder.h"
#include "sdk/runtime/testing/SimulatedNetwork.h"
#include "service/access/testing/AccessFaults.h"
#include "service/account/Cloud.h"

/// The access server of the cloud behind several addresses of a simulated network. Call it inside
/// the program that serves.
class AccessNetwork {
 public:
  static constexpr uint16_t kPort = 8000;
  static constexpr uint64_t kUser = 700123;

  explicit AccessNetwork(std::shared_ptr<runtime::SimulatedNetwork> network);
  ~AccessNetwork();

  /// Which protocols an address speaks; others are refused.
  enum class Speaks { all, tcp, http };
  void open(const std::string& address, Speaks speaks = Speaks::all);
  void close(const std::string& address);

  /// Where clients look: first this, then the three backups.
  static base::Deployment deployment(const std::string& address,
                                     const std::string& backups = "10.0.0.2,10.0.0.3,10.0.0.4");

  /// Connections that an address has taken since the last call.
  int takeConnections(const std::string& address) {
    return std::exchange(connections_[address], 0);
  }

  /// Connections that stand.
  int openConnections() const;

  service::AccessServer& server() { return server_; }
  service::AccessFaults& faults() { return faults_; }

 private:
  class Line;

  const std::shared_ptr<runtime::SimulatedNetwork> network_;
  const base::testing::TempFolder folder_;
  service::Cloud cloud_{folder_.path()};
  service::AccessServer server_;
  service::AccessFaults faults_;
  std::map<std::string, int> connections_;
  std::vector<std::shared_ptr<Line>> lines_;
};
