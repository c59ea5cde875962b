#include "app/common/PartnerApps.h"

#include "platform/events/Application.h"
#include "platform/foundation/Deployment.h"

namespace partners {

bool isInstalled(App) {
  return false;
}

bool supportsApi(App app) {
  return isInstalled(app);
}

void openStorePage(App app) {
  const char* const setting = app == App::kx ? "store.kx" : "store.gabblo";
  const platform::Url page(QString::fromStdString(platform::deployment()->text(setting)));
  platform::Application::shared()->urlOpener().open(page);
}

int send(Destination, const Message&) {
  return kNotInstalled;
}

}  // namespace partners
