#include "platform/foundation/Deployment.h"

#include "base/Process.h"
#include "base/net/SocketFolder.h"
#include "platform/foundation/records/Settable.h"

namespace platform {
namespace {

struct Current {
  std::shared_ptr<const base::Deployment> settings = std::make_shared<base::Deployment>();
};

}  // namespace

std::shared_ptr<const base::Deployment> deployment() {
  return base::shared<Settable<Current>>()->get().settings;
}

QString deploymentText(std::string_view name) {
  return QString::fromStdString(deployment()->text(name));
}

void setDeployment(base::Deployment settings) {
  base::SocketFolder::use(settings.text("home.sockets"));
  base::shared<Settable<Current>>()->set({std::make_shared<base::Deployment>(std::move(settings))});
}

}  // namespace platform
