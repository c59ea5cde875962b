#pragma once

#include <functional>
#include <memory>

#include "app/shared/share/ShareEntrance.h"
#include "platform/ui/Object.h"
#include "sdk/cloud/model/ModelTypes.h"

namespace ui {
class ViewController;
}
class ZVShareActionViewController;

/// Sharing out of the app: which entrances are offered, the share sheet, and invitations to a
/// shared folder. Main thread.
class ZVShareManager : public std::enable_shared_from_this<ZVShareManager> {
 public:
  static const std::shared_ptr<ZVShareManager>& sharedInstance();
  ZVShareManager();

  bool isShareEntranceEnable(ShareEntrance entrance) const;

  /// Puts the share sheet over the key window; does nothing while one is there. The completion
  /// follows a finished entrance, never a cancel.
  void showShareViewController(const ZelvarItemList& items,
                               std::function<void(bool success)> completion = {});

  /// Sends an invitation link through ShareEntrance::kx or ::gabblo. When that app does not take
  /// it, `page` offers the entrances that need no app.
  void inviteShareDir(const ZelvarDirPtr& dir, uint64_t ownerUin, ShareEntrance target,
                      ui::Weak<ui::ViewController> page);

 private:
  const uint64_t shareFlag_ = 31;
  std::shared_ptr<ZVShareActionViewController> shareViewController_;
};
