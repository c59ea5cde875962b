#pragma once

/// What the tab bar tells the page on top of a tab. On the main thread.
class TabPage {
 public:
  virtual ~TabPage() = default;

  /// The user has tapped the tab that was selected already.
  virtual void tabBarControllerDidAgainSelected() {}
  /// A link has asked for the tab: reload, and scroll to the top.
  virtual void showNewest() {}
};
