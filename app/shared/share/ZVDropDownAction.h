#pragma once

#include <functional>
#include <map>
#include <memory>

#include "sdk/cloud/model/ModelTypes.h"

namespace ui {
class ViewController;
}
class ZVDropDownActionViewController;

/// Opens the menu of one list item; at most one is on the screen. Main thread.
///
///   ZVDropDownAction::actionWithBlockDict({{ZVDropDownAction::kRename, rename}})
///       .showActionFromController(this, item);
class ZVDropDownAction {
 public:
  /// The menu shows its actions in this order.
  enum Key {
    kNone = 0,
    kSaveToCloud = 1,
    kDownload = 2,
    kOpen = 3,
    kShareWithFriends = 4,
    kFileInfo = 5,
    kMove = 6,
    kDelete = 7,
    kStar = 8,
    kOpenWith = 9,
    kJumpToDir = 10,
    kRename = 11,
    kRestore = 12,
    kHide = 13,
    /// No action: tells the completion that a share entrance has finished.
    kShareEntrance = 15,
  };
  /// By key. The menu leaves out those that do not suit the item.
  using Blocks = std::map<int, std::function<void()>>;
  /// (true, key) after a block has run, (success, kShareEntrance) after a share, else
  /// (false, kNone).
  using Completion = std::function<void(bool done, int key)>;

  /// The shared object, with sharing on and no share items.
  static ZVDropDownAction& actionWithBlockDict(Blocks blocks);

  /// Hides the strip of share entrances.
  ZVDropDownAction& setDisableShare(bool disable);
  /// What a menu without an item shares.
  ZVDropDownAction& setShareItems(ZelvarItemList items);
  /// Controller and item may be null.
  void showActionFromController(ui::ViewController* controller, ZelvarItemPtr item,
                                Completion complete = {});

 private:
  Blocks blockDict_;
  bool disableShare_ = false;
  ZelvarItemList shareItems_;
  std::shared_ptr<ZVDropDownActionViewController> actionViewController_;
};
