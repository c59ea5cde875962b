// links: sdk_chatapp sdk_openplatform platform_foundation
#include <QCoreApplication>
#include <cstdio>

#include "base/testing/TempFolder.h"
#include "bench/Measure.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/Deployment.h"
#include "platform/foundation/files/Folders.h"
#include "platform/foundation/queues/MainQueue.h"
#include "sdk/chatapp/GXApi.h"
#include "sdk/openplatform/auth/MarvaneOAuth.h"

/// What registering with the partners' apps costs the main thread at the first start of a phone.
/// Only a new process shows that, so run it several times.
int main(int argc, char** argv) {
  const QCoreApplication application(argc, argv);
  const platform::MainQueue mainQueue;
  {
    const base::testing::TempFolder folder;
    platform::setRootFolder(QString::fromStdString(folder.path()));
    platform::Bundle::main();  // the app has read it long before
    base::Deployment settings;
    settings.setText("openplatform.url", "http://127.0.0.1:9");
    platform::setDeployment(settings);
    const double gabblo = seconds([] { GXApi::registerApp("gx0001", "Zelvar"); });
    const double kx = seconds([] { const MarvaneOAuth auth("1000200300"); });
    std::printf("registration: Gabblo %.2f ms, KX %.2f ms (target 5 for both)\n", gabblo * 1e3,
                kx * 1e3);
  }
  std::fflush(stdout);
  std::_Exit(0);
}
