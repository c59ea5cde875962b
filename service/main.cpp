#include <malloc.h>

#include <QGuiApplication>
#include <csignal>
#include <cstdio>
#include <iostream>
#include <string>

#include "base/Log.h"
#include "platform/sandbox/Sandbox.h"
#include "service/home/HomeCloud.h"
#include "service/home/SampleContent.h"
#include "service/web/Patches.h"

namespace {

constexpr const char* kHelp =
    "zelvar-cloud FOLDER [--empty]\n"
    "Runs a cloud for this machine alone. Everything it keeps lies in the folder; clients find it\n"
    "through FOLDER/deployment. The first start fills it with sample content, unless --empty.\n"
    "\n"
    "zelvar-cloud FOLDER --publish-patch SCRIPTS\n"
    "zelvar-cloud FOLDER --withdraw-patch\n"
    "Signs the *.js files in SCRIPTS as the next hot patch, or withdraws all patches.\n";

int changePatches(const std::filesystem::path& folder, const char* scripts) {
  try {
    if (!exists(service::HomeCloud::deploymentPath(folder)))
      throw std::runtime_error("there is no cloud in " + folder.string());
    const service::PatchShelf shelf(folder);
    if (scripts) {
      const int64_t version = shelf.publish(scripts, shelf.key());
      std::cout << "Published patch " << version << std::endl;
    } else {
      shelf.withdraw();
    }
    return 0;
  } catch (const std::exception& error) {
    std::cerr << "Nothing was changed: " << error.what() << std::endl;
    return 1;
  }
}

/// Each connection has a thread, and threads allocate from pools that keep the most that was ever
/// needed at once. With the usual 64 pools, a busy hour would leave hundreds of megabytes.
void limitFreeMemory() {
  constexpr int kMostPools = 4;
  constexpr int kMostFreeBytes = 4 << 20;  // of each
  ::mallopt(M_ARENA_MAX, kMostPools);
  ::mallopt(M_TRIM_THRESHOLD, kMostFreeBytes);
  ::mallopt(M_MMAP_THRESHOLD, kMostFreeBytes);
}

void waitForEnd(const sigset_t& endings) {
  int signal = 0;
  sigwait(&endings, &signal);
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 2 || std::string(arguments[1]) == "--help") {
    std::cout << kHelp;
    return count < 2 ? 2 : 0;
  }
  const std::string option = count > 2 ? arguments[2] : "";
  if (option == "--publish-patch")
    return changePatches(arguments[1], count > 3 ? arguments[3] : "");
  if (option == "--withdraw-patch") return changePatches(arguments[1], nullptr);
  limitFreeMemory();
  // Before any thread starts, so that all of them leave these signals to us.
  sigset_t endings;
  sigemptyset(&endings);
  sigaddset(&endings, SIGINT);
  sigaddset(&endings, SIGTERM);
  pthread_sigmask(SIG_BLOCK, &endings, nullptr);
  // Qt keeps the fonts for pictures with letters in an application; this one shows nothing.
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QGuiApplication application(count, arguments);
  try {
    service::HomeCloud home(arguments[1]);
    const bool isEmpty = option == "--empty";
    service::addSampleContent(home, isEmpty ? service::Samples::none : service::Samples::all);
    std::cout << "The cloud listens on 127.0.0.1:" << home.port() << ", settings in "
              << service::HomeCloud::deploymentPath(arguments[1]).string() << std::endl;
    std::cout << "Sign in as " << home.deployment().text("home.user") << " with the password in "
              << service::samplePasswordPath(home).string() << std::endl;
    waitForEnd(endings);
    platform::endSandboxJobs();  // else the end waits for them
  } catch (const std::exception& error) {
    std::cerr << "The cloud cannot run: " << error.what() << std::endl;
    return 1;
  }
  return 0;
}
