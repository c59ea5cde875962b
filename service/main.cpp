#include <csignal>
#include <cstdio>
#include <iostream>
#include <string>

#include "base/Log.h"
#include "service/home/HomeCloud.h"
#include "service/home/SampleContent.h"

namespace {

constexpr const char* kHelp =
    "zelvar-cloud FOLDER [--empty]\n"
    "Runs a cloud for this machine alone. Everything it keeps lies in the folder; clients find it\n"
    "through FOLDER/deployment. The first start fills it with sample content, unless --empty.\n";

void waitForEnd(const sigset_t& signals) {
  int signal = 0;
  sigwait(&signals, &signal);
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 2 || std::string(arguments[1]) == "--help") {
    std::cout << kHelp;
    return count < 2 ? 2 : 0;
  }
  // Before any thread starts, so that all of them leave these signals to us.
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, SIGINT);
  sigaddset(&signals, SIGTERM);
  pthread_sigmask(SIG_BLOCK, &signals, nullptr);
  try {
    service::HomeCloud home(arguments[1]);
    const bool isEmpty = count > 2 && std::string(arguments[2]) == "--empty";
    service::addSampleContent(home, isEmpty ? service::Samples::none : service::Samples::all);
    std::cout << "The cloud listens on 127.0.0.1:" << home.port() << ", settings in "
              << service::HomeCloud::deploymentPath(arguments[1]).string() << std::endl;
    std::cout << "Sign in as " << home.deployment().text("home.user") << " with the password in "
              << service::samplePasswordPath(home).string() << std::endl;
    waitForEnd(signals);
  } catch (const std::exception& error) {
    std::cerr << "The cloud cannot run: " << error.what() << std::endl;
    return 1;
  }
  return 0;
}
