// crash-victim PHONE DEPLOYMENT FATE: installs the crash reporter and meets its fate.

#include <sys/resource.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QElapsedTimer>
#include <csignal>
#include <map>
#include <thread>

#include "base/Log.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/MainQueue.h"
#include "sdk/crash/CrashReporter.h"
#include "sdk/crash/TolmCrashModule.h"
#include "sdk/crash/TolmQueue.h"
#include "sdk/crash/store/TolmFilePersistHandler.h"

namespace {

int* volatile nowhere = nullptr;
volatile bool goesOn = true;

[[gnu::noinline, gnu::no_sanitize("undefined")]] void writeNowhere() {
  *nowhere = 1;
}

[[gnu::noinline, gnu::no_sanitize("address")]] int recurse(int depth) {
  volatile char frame[512] = {};
  return goesOn ? recurse(depth + 1) + frame[depth % 512] : 0;
}

[[gnu::noinline]] void blockMainThread() {
  while (goesOn) ::pause();
}

/// The allocator notices the damage while it holds its arena's lock.
[[gnu::noinline]] void damageHeap() {
  char* const volatile block = static_cast<char*>(std::malloc(5000));
  void* const volatile guard = std::malloc(5000);
  std::free(block);
  std::free(block);
  std::free(guard);
}

/// With a return address and a stack pointer that lead nowhere.
void damageStack() {
#if defined(__x86_64__)
  asm volatile("mov $8, %rsp; ret");
#endif
  writeNowhere();
}

/// Crashes while the reporter's own storage is locked: it logs there, and the hook faults.
void crashUnderLock() {
  CrashReporter::sharedInstance()->enableLog(true);
  base::setLogLevel(base::LogLevel::debug);
  base::setLogHook([main = ::gettid()](const base::LogLine&) {
    if (::gettid() == main) writeNowhere();
  });
  TolmFilePersistHandler::sharedInstance()->deleteCrashes({TolmExpObj()});
}

void crashInsideHandler() {
  CrashReporter::setCrashCallback([] { return std::abort(), 0; });
  writeNowhere();
}

void surviveBrokenPipe() {
  QElapsedTimer timer;
  timer.start();
  ::raise(SIGPIPE);
  std::printf("survived after %lld ms\n", timer.elapsed());
  std::fflush(stdout);
  writeNowhere();
}

/// A library sets an action after the reporter has; then capture is switched off and on again.
void switchUnderLaterAction() {
  ::signal(SIGPIPE, SIG_IGN);
  for (const bool isOn : {false, true}) {
    TolmCrashModule::sharedInstance()->setUserEnabled(isOn);
    ::raise(SIGPIPE);
  }
  writeNowhere();
}

const std::map<std::string, void (*)()> kFates{
    {"null", [] { writeNowhere(); }},
    {"thread", [] { std::thread([] { writeNowhere(); }).join(); }},
    {"throw", [] { throw std::out_of_range("too far"); }},
    {"overflow", [] { recurse(0); }},
    {"heap", damageHeap},
    {"stack", damageStack},
    {"lock", crashUnderLock},
    {"twice", crashInsideHandler},
    {"pipe", surviveBrokenPipe},
    {"switch", switchUnderLaterAction},
    {"hang", blockMainThread},
    {"idle", [] { QCoreApplication::exec(); }},
};

}  // namespace

int main(int argc, char** argv) {
  if (argc != 4) return 2;
  const rlimit noCore{0, 0};
  ::setrlimit(RLIMIT_CORE, &noCore);
  const std::string fate = argv[3];
  ::signal(SIGPIPE, fate == "pipe" ? SIG_IGN : SIG_DFL);

  const QCoreApplication application(argc, argv);
  const platform::MainQueue mainQueue;
  platform::setRootFolder(argv[1]);
  platform::setDeployment(base::Deployment::load(argv[2]).value_or(base::Deployment()));

  QElapsedTimer timer;
  timer.start();
  CrashReporter::sharedInstance()->installWithAppkey("victim");
  std::printf("installed in %lld us %s\n", timer.nsecsElapsed() / 1000,
              CrashReporter::sharedInstance()->isLastCloseByCrash() ? "after a crash" : "");
  std::fflush(stdout);
  CrashReporter::setCrashCallback([] {
    CrashReporter::sharedInstance()->setAttachLog("|First|Second");
    return 1;
  });
  tolm::queue().sync([] {});

  kFates.contains(fate) ? kFates.at(fate)() : void(::raise(std::stoi(fate)));
  return 1;
}
