#include "app/features/feed/FeedMenu.h"

#include "app/services/account/reports/ZVStatisticsReportManager.h"
#include "sdk/cloud/model/ZelvarNote.h"

namespace feed {

ZVDropDownAction::Blocks itemMenu(const ListItem& item, ZVDropDownAction::Blocks blocks) {
  using Menu = ZVDropDownAction;
  constexpr int64_t kMenuOpened = 30006;
  reportTouch(kMenuOpened);
  if (item.as<ZelvarNote>()) {
    for (const int key : {Menu::kDownload, Menu::kShareWithFriends, Menu::kOpenWith}) {
      blocks.erase(key);
    }
  }
  return blocks;
}

}  // namespace feed
