#pragma once

#include "app/features/settings/debug/DebugPage.h"

/// The developers' panel of internal builds: servers, the log, made-up photos. Main thread.
class TZDebugViewController final : public settings::DebugPage {
 public:
  TZDebugViewController() : DebugPage("调试") {}

 private:
  std::vector<Entry> menus() override;
};
