#pragma once

#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "sdk/runtime/testing/SimulatedNetwork.h"
#include "sdk/runtime/testing/SimulatedProgram.h"

namespace runtime {

/// Who listens where, and the present conditions of each address.
class SimulatedWorld final : public SimulatedNetwork {
 public:
  void join() override;
  void listen(const std::string& address, uint16_t port, Accept accept) override {
    listeners_[nameOf(address, port)] = {base::Executor::current(), std::move(accept)};
  }
  void stopListening(const std::string& address, uint16_t port) override {
    listeners_.erase(nameOf(address, port));
  }
  void addHost(const std::string& name, std::vector<std::string> addresses) override {
    hosts_[name] = std::move(addresses);
  }
  void setConditions(const std::string& address, Conditions conditions) override {
    ownConditions_[address] = conditions;
    conditionsChanged();
  }
  void setConditions(Conditions conditions) override {
    conditions_ = conditions;
    conditionsChanged();
  }
  void cut(const std::string& address) override;
  void forget() override;

  Conditions conditionsOf(const std::string& address) const {
    const auto own = ownConditions_.find(address);
    return own == ownConditions_.end() ? conditions_ : own->second;
  }
  std::vector<std::string> addressesOf(const std::string& host) const {
    const auto found = hosts_.find(host);
    return found == hosts_.end() ? std::vector<std::string>() : found->second;
  }
  /// An attempt to connect reaches the server, or finds out that it does not.
  void connect(const std::shared_ptr<SimulatedProgram>& member,
               const std::shared_ptr<SimulatedSocket>& socket);

 private:
  struct Listener {
    std::weak_ptr<base::Executor> executor;
    Accept accept;
  };

  static std::string nameOf(const std::string& address, uint16_t port);
  void conditionsChanged();
  void open(const Listener& listener, const std::shared_ptr<SimulatedProgram>& member,
            const std::shared_ptr<SimulatedSocket>& socket);

  std::map<std::string, Listener> listeners_;
  std::map<std::string, std::vector<std::string>> hosts_;
  std::map<std::string, Conditions> ownConditions_;
  Conditions conditions_;
  std::vector<std::weak_ptr<SimulatedConnection>> connections_;
  /// Attempts that nobody has answered yet.
  std::vector<std::pair<std::weak_ptr<SimulatedProgram>, std::weak_ptr<SimulatedSocket>>> waiting_;
};

}  // namespace runtime
