// links: sdk_chatapp platform_foundation
#include <QCoreApplication>
#include <cstdio>

#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/Folders.h"
#include "platform/foundation/MainQueue.h"
#include "sdk/chatapp/GXApi.h"

/// What registering with the chat app costs the main thread at the first start of a phone. Only a
/// new process shows that, so run it several times.
int main(int argc, char** argv) {
  const QCoreApplication application(argc, argv);
  const platform::MainQueue mainQueue;
  {
    const base::testing::TempFolder folder;
    platform::setRootFolder(QString::fromStdString(folder.path()));
    platform::Bundle::main();  // the app has read it long before
    const double time = seconds([] { GXApi::registerApp("gx0001", "Zelvar"); });
    std::printf("registration: %.2f ms (target 5 for both partners)\n", time * 1e3);
  }
  std::fflush(stdout);
  std::_Exit(0);
}
