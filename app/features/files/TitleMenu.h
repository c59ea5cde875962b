#pragma once

#include "app/shared/screens/LoadingTitleView.h"
#include "app/shared/views/controls/ZVTitleChouseView.h"

class ZVBaseTypeViewController;

/// The drop-down under a page's title that chooses a list's order and view type. The page is the
/// drop-down's delegate and passes the result on to apply(). Main thread.
class TitleMenu {
 public:
  /// Gives the title its arrow; `tapped` runs for both.
  void attach(LoadingTitleView& title, const ui::Control::Handler& tapped);
  void toggle(ui::ViewController& page, const ZVBaseTypeViewController& list, bool offersOrder);
  void close(bool animated);
  /// Gives the statistics code of the entry; 0 for null, which changes nothing.
  int64_t apply(const ZVTCbjectPtr& entry, ZVBaseTypeViewController& list);

 private:
  void setOpen(std::shared_ptr<ZVTitleChouseView> view);

  std::shared_ptr<ui::Button> arrow_;
  std::shared_ptr<ZVTitleChouseView> open_;
};
