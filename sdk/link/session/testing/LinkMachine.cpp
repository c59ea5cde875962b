#include "sdk/link/session/testing/LinkMachine.h"

LinkMachine::LinkMachine(uint64_t seed, const std::string& domain)
    : machine(seed), deployment(AccessNetwork::deployment(domain)) {
  network->addHost("access.home", {"10.0.0.1"});
  phone->facts = {{"networkstatus", "5"}, {"apn", "4"},     {"wifibssid", "home"},
                  {"platform", "1"},      {"runmode", "1"}, {"deviceinfo", "a phone"}};
  machine.call(cloud_, [this] {
    servers = std::make_unique<AccessNetwork>(network);
    for (const char* address : {"10.0.0.1", "10.0.0.2", "10.0.0.3", "10.0.0.4"}) {
      servers->open(address);
    }
  });
  start();
}

LinkMachine::~LinkMachine() {
  stop();
  machine.kill(cloud_);
}

void LinkMachine::start() {
  device_ = machine.start("phone");
  machine.call(device_, [this] {
    network->join();
    link = std::make_unique<WholeLink>(phone, folder.path(), deployment);
  });
}

void LinkMachine::stop() {
  if (!link) return;
  machine.call(device_, [this] { link = nullptr; });

  machine.kill(device_);
}

void LinkMachine::kill() {
  machine.kill(device_);
  link = nullptr;  // its tasks have ended, so nothing of it reaches anybody any more
}

std::shared_ptr<LoginOutcome> LinkMachine::signIn() {
  std::shared_ptr<LoginOutcome> outcome;
  machine.call(device_,
               [&] { outcome = link->signIn(servers->server().authorise(AccessNetwork::kUser)); });
  return outcome;
}

std::shared_ptr<TransferRecorder> LinkMachine::ask(const std::string& data, base::Millis timeout) {
  std::shared_ptr<TransferRecorder> outcome;
  machine.call(device_, [&] { outcome = link->ask("qeltest/echo", data, timeout); });
  return outcome;
}

void LinkMachine::onTask(const std::function<void(WholeLink&)>& step) {
  machine.call(device_, [&] { link->onTask([&] { step(*link); }); });
}

void LinkMachine::onMain(const std::function<void(WholeLink&)>& step) {
  machine.call(device_, [&] { step(*link); });
}

void LinkMachine::onCloud(const std::function<void(AccessNetwork&)>& step) {
  machine.call(cloud_, [&] { step(*servers); });
}

void LinkMachine::setNetwork(const std::string& status, const std::string& apn,
                             const std::string& bssid) {
  machine.call(device_, [&] { link->setNetwork(status, apn, bssid); });
}

std::string LinkMachine::current() {
  std::string name;
  onTask([&](WholeLink& all) {
    const QelSessionPtr session = all.sessions->currentSession();
    if (session) name = session->ipModel.ip + " " + ToString(session->ipModel.protocol);
  });
  return name;
}
