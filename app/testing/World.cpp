#include "app/testing/World.h"

#include <QHashFunctions>

#include "service/account/CloudCaller.h"

namespace app::testing {

/// Hashes in an order of their own would make each run of a seed another one.
World::World(uint64_t seed) : machine(seed) {
  QHashSeed::setDeterministicGlobalSeed();
}

World::~World() = default;

Phone& World::addPhone(PhoneOptions options) {
  home.run([&] { home.cloud().addUser(options.user, "User " + std::to_string(options.user)); });
  return *phones_.emplace_back(std::make_unique<Phone>(*this, std::move(options)));
}

void World::inCloud(const std::function<void(service::CloudCaller&)>& block, uint64_t user) {
  home.run([&] {
    service::CloudCaller caller(home.cloud(), user);
    block(caller);
  });
}

std::string World::addFile(const std::string& name, const std::string& content,
                           const std::string& parent, uint64_t user) {
  std::string id;
  const auto add = [&](service::CloudCaller& cloud) {
    home.content().add(content);
    id = cloud.addFile(parent.empty() ? cloud.root() : parent, name, content);
  };
  inCloud(add, user);
  return id;
}

std::string World::addFolder(const std::string& name, const std::string& parent, uint64_t user) {
  std::string key;
  const auto add = [&](service::CloudCaller& cloud) {
    key = cloud.makeFolder(parent.empty() ? cloud.root() : parent, name);
  };
  inCloud(add, user);
  return key;
}

void World::refuse(const std::string& command, int code, int times) {
  home.faults().add({.kind = service::AccessFault::Kind::businessCode,
                     .value = code,
                     .times = times,
                     .command = command});
}

void World::setOnline(bool online) {
  using Answer = runtime::SimulatedNetwork::Answer;
  isOnline_ = online;
  network->setConditions({online ? Answer::accept : Answer::offline});
  if (!online) network->cut();
  for (const auto& phone : phones_) {
    if (phone->isRunning()) phone->run([&] { phone->updateNetworkFacts(); });
  }
}

}  // namespace app::testing
