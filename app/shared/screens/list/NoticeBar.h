#pragma once

#include "app/services/notices/ZVYellowBarViewHeader.h"
#include "platform/foundation/NotificationCenter.h"

class ZVBaseViewController;

/// Shows the notice manager's first notice above a screen's list, which makes room for it. Main
/// thread.
class NoticeBar final : public ui::Object, public ZVYellowBarHost {
 public:
  /// The screen owns it, and has its view already.
  explicit NoticeBar(ZVBaseViewController& screen);

  /// Follows the manager.
  void setupYellowBarView();
  /// Right below the navigation bar.
  void layout();

 private:
  void makeRoom(double height);
  void showActivityPage(const QString& title, const platform::Url& url) override;

  ZVBaseViewController& screen_;
  std::shared_ptr<ZVYellowBarViewHeader> yellowBar_;
  platform::Observer observer_{this};
};
