#pragma once

#include "app/shell/Features.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/ui/pages/TabBarController.h"

/// The main scene: the tab bar with the tabs of shell::features(). Reopens the tab that was
/// selected last, shows the red dot of the Me tab and, once for each user, the backup guide. On the
/// main thread.
class MainFrameViewController final : public ui::TabBarController, public ui::TabBarDelegate {
 public:
  /// The link host "action": ".../recentfeeds" brings the newest of the Recent tab to the front.
  static shell::LinkTarget performAction(const QVariantMap& params);

  void select(shell::Tab tab) { setSelectedIndex(indexOf(tab)); }
  /// Also remembers the tab, for all users of the phone.
  void setSelectedIndex(int index) override;

  void viewDidLoad() override;
  void viewDidAppear(bool animated) override;
  bool shouldSelectTab(ui::TabBarController&, int index) override;

 private:
  /// -1 when there is no such tab.
  int indexOf(shell::Tab tab) const;
  ui::NavigationController* selectedStack() const;
  void addTabs();
  void observeRedDots();
  void updateRedDot();
  void showRecentFeeds();
  void showBackupGuide();

  std::vector<shell::Tab> tabs_;
  platform::Observer observer_{this};
};
