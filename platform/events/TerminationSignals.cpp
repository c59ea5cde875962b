#include "platform/events/TerminationSignals.h"

#include <signal.h>
#include <sys/signalfd.h>
#include <unistd.h>

#include <QCoreApplication>

#include "platform/events/Application.h"

namespace platform {
namespace {

sigset_t endingSignals() {
  sigset_t ending;
  sigemptyset(&ending);
  for (const int number : {SIGTERM, SIGINT, SIGHUP}) sigaddset(&ending, number);
  return ending;
}

}  // namespace

void TerminationSignals::block() {
  const sigset_t ending = endingSignals();
  ::pthread_sigmask(SIG_BLOCK, &ending, nullptr);
}

TerminationSignals::TerminationSignals() {
  block();
  const sigset_t ending = endingSignals();
  descriptor_ = ::signalfd(-1, &ending, SFD_CLOEXEC | SFD_NONBLOCK);
  notifier_ = std::make_unique<QSocketNotifier>(descriptor_, QSocketNotifier::Read);
  QObject::connect(notifier_.get(), &QSocketNotifier::activated, [this] {
    signalfd_siginfo received;
    if (::read(descriptor_, &received, sizeof(received)) != sizeof(received)) return;
    Application::shared()->terminate();
    QCoreApplication::quit();
  });
}

TerminationSignals::~TerminationSignals() {
  notifier_.reset();
  ::close(descriptor_);
  const sigset_t ending = endingSignals();
  ::pthread_sigmask(SIG_UNBLOCK, &ending, nullptr);
}

}  // namespace platform
