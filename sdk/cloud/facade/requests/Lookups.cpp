// What is answered from the caches alone.

#include "base/Wait.h"
#include "sdk/cloud/core/xpZelvarSDK.h"
#include "sdk/cloud/facade/requests/Adapters.h"

using namespace facade;

namespace {

/// `ask` starts a read that calls back exactly once, with the item first.
template <class Ask>
ZelvarDirPtr waitForDir(const QByteArray& dirkey, Ask ask) {
  if (dirkey.isNull()) return nullptr;
  const auto found = std::make_shared<cloud::DirPtr>();
  const base::Signal answered;
  ask(cloud::Dirkey{bytes(dirkey)}, [found, answered](const cloud::DirPtr& dir, auto...) {
    *found = dir;
    answered.raise();
  });
  return answered.wait() && *found ? dirWithDirItem(**found) : nullptr;
}

ZelvarDirList ancestry(QByteArray dirkey, const std::function<ZelvarDirPtr(QByteArray)>& lookUp) {
  ZelvarDirList chain;
  // A cache that is behind on moves may hold a directory below its own child.
  for (QSet<QByteArray> seen; !seen.contains(dirkey);) {
    seen << dirkey;
    const ZelvarDirPtr dir = lookUp(dirkey);
    if (!dir) break;
    chain.prepend(dir);
    dirkey = dir->pdirkey();
  }
  return chain;
}

}  // namespace

ZelvarDirPtr ZelvarSDK::getDir(const QByteArray& dirkey) {
  return waitForDir(dirkey, [](const auto& key, auto found) { core().fetchDir(key, found); });
}

ZelvarDirList ZelvarSDK::getDirFullParent(const QByteArray& dirkey) {
  return ancestry(dirkey, std::bind_front(&ZelvarSDK::getDir, this));
}
