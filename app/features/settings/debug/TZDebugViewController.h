#pragma once

#include "app/features/settings/debug/MenuPage.h"

/// The developers' panel of internal builds: servers, the log, made-up photos. Main thread.
class TZDebugViewController final : public settings::MenuPage {
 public:
  TZDebugViewController() : MenuPage("调试") {}

 private:
  std::vector<Entry> menus() override;
};
