#include "platform/foundation/testing/MainLoop.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QEventLoop>
#include <QGuiApplication>

#include "platform/foundation/queues/MainQueue.h"

namespace platform::testing {

bool runUntil(const std::function<bool()>& condition, base::Millis limit) {
  const int64_t end = base::clock().monotonicMs() + limit.count();
  while (!condition()) {
    if (base::clock().monotonicMs() >= end) return false;
    QCoreApplication::processEvents(QEventLoop::AllEvents | QEventLoop::WaitForMoreEvents, 5);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  }
  return true;
}

}  // namespace platform::testing

int main(int argc, char** argv) {
  if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
  ::testing::InitGoogleTest(&argc, argv);
  const QGuiApplication application(argc, argv);
  const platform::MainQueue main;
  return RUN_ALL_TESTS();
}
