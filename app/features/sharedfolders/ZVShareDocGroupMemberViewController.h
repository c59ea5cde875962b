#pragma once

#include "app/features/sharedfolders/FormViewController.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/ui/controls/Button.h"
#include "sdk/cloud/model/ModelTypes.h"

/// The name and the members of a shared folder. Everybody can invite; a member can leave, the owner
/// can remove members and dissolve it. Main thread.
class ZVShareDocGroupMemberViewController final : public FormViewController {
 public:
  /// Only the name row is about `currentDir`; all else is about the whole shared folder.
  ZVShareDocGroupMemberViewController(ZelvarDirPtr currentDir, ZelvarDirPtr rootDir);

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;

 private:
  int numberOfRowsInSection(ui::TableView&, int section) override;
  ui::CellPtr cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override;
  void didTapRow(ui::IndexPath path) override;
  std::optional<QString> actionTitleForRowAtIndexPath(ui::TableView&, ui::IndexPath path) override;
  void commitDeleteForRowAtIndexPath(ui::TableView&, ui::IndexPath path) override;

  /// Others may have come or gone since the folder was listed.
  void loadMembers();
  void showMembers();
  bool isOwnerDir() const;
  QString leaveTitle() const { return isOwnerDir() ? "解散共享目录" : "退出共享目录"; }
  ui::ViewPtr makeHeaderView();
  ui::ViewPtr makeFooterView();
  std::shared_ptr<ui::Button> makeRemoveButton();
  void kickOff(const ZelvarUserPtr& user);
  void removeRowOf(const ZelvarUserPtr& user);
  void endEditing();
  void deleteAlbumOrLogoutAlbum();
  void leaveForGood();
  ui::PagePtr pageBelow(const ui::NavigationController& stack) const;
  static void returnToList(ui::NavigationController& stack, const ui::PagePtr& folder);

  const ZelvarDirPtr currentDir_;
  const ZelvarDirPtr rootDir_;
  /// In the order of joining, from the second row on.
  ZelvarUserList userList_;
  bool isLeaving_ = false;
  platform::Observer observer_{this};
  platform::DelayedCalls calls_;
};
