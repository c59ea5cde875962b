#include <gtest/gtest.h>

#include <QApplication>

#include "platform/foundation/queues/MainQueue.h"

int main(int argc, char** argv) {
  if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
  ::testing::InitGoogleTest(&argc, argv);
  const QApplication application(argc, argv);
  const platform::MainQueue main;
  return RUN_ALL_TESTS();
}
