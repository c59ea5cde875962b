#include "app/shell/patches/HotPatches.h"

#include "app/common/LogModules.h"
#include "app/shell/ZVLaunchingManager.h"
#include "app/shell/overlay/ZVOverlayManager.h"
#include "app/shell/patches/FixoraMgr.h"
#include "app/shell/patches/OpenClasses.h"
#include "platform/foundation/Bundle.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/files/Files.h"
#include "platform/foundation/queues/Queue.h"

namespace shell {
namespace {

using platform::Queue;

/// It ships with the program, and so needs no signature.
void addBundledScript() {
  const auto script = platform::files::read(platform::Bundle::main()->resource("demo", "js"));
  if (script) Fixora::shareInstance()->addDEDaduvWithJScript(QString::fromUtf8(*script), false);
}

/// Reads on the calling worker; evaluates on main, where a script may touch screens.
void applyInstalledPackage(bool isAllowed) {
  const QString script = isAllowed ? FixoraMgr::sharedInstance()->readPatch() : "";
  platform::logDebug(kModuleFixora, "patch string:" + script);
  Queue::main().async([script] {
    Fixora::shareInstance()->addDEDaduvWithJScript(script, true);
    ZVOverlayManager::sharedInstance()->preloadFinished(ZVPreloadJob::hotPatch);
  });
}

}  // namespace

void initFixora() {
  openClassesToPatches();
  const auto& manager = FixoraMgr::sharedInstance();
  Fixora::shareInstance()->startJTEngine();
  addBundledScript();
  // The package may be what the last starts have crashed of: the one that asks is the way out.
  const auto apply =
      std::bind_front(applyInstalledPackage, !ZVLaunchingManager::shouldShowResetPage());
  manager->checkUpdate([apply](const QString& address, const QString&) {
    platform::logDebug(kModuleFixora, "update url: " + address);
    if (address.isNull()) return Queue::global().async(apply);
    // A bad offer must not switch off the package that is installed.
    FixoraMgr::sharedInstance()->download(address, [apply](bool) { apply(); });
  });
}

}  // namespace shell
