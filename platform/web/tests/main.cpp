#include <gtest/gtest.h>

#include <QApplication>

#include "platform/foundation/queues/MainQueue.h"
#include "platform/web/Browser.h"

int main(int argc, char** argv) {
  if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
  ::testing::InitGoogleTest(&argc, argv);
  web::prepare({"ZelvarTest", "jsbridge", "openjsbridge", "marvane1000200300"});
  const QApplication application(argc, argv);
  const platform::MainQueue main;
  web::install();
  return RUN_ALL_TESTS();
}
