#pragma once

#include "platform/ui/pages/ViewController.h"
#include "sdk/cloud/model/ModelTypes.h"

/// The operations on one picture group. Each asks the user, shows its result, and after a success
/// posts kZVPicGroupListChangedNotification. Main thread.

/// Called once the service has answered; never after a cancel.
using GroupActionDone = std::function<void(bool success)>;

/// With the group's id as "groupid".
void postGroupListChanged(int64_t groupId);

class ZVUIAlbumAddAction {
 public:
  static void executeInViewController(ui::ViewController& page, GroupActionDone done = {});
};

/// Changes the name of the given record too.
class ZVUIAlbumNameModifyAction {
 public:
  static void executeInViewController(ui::ViewController& page, const ZelvarGroupPtr& group,
                                      GroupActionDone done);
};

class ZVUIAlbumModifyFrontCoverAction {
 public:
  static void executeInViewController(ui::ViewController& page, const ZelvarGroupPtr& group,
                                      const ZelvarFilePtr& cover, GroupActionDone done);
};

class ZVUIAlbumDeleteAction {
 public:
  static void executeInViewController(ui::ViewController& page, const ZelvarGroupPtr& group,
                                      GroupActionDone done);
};
