#pragma once

#include "platform/ui/view/View.h"

struct ZVClientERRinfo;

namespace transfers {

/// The bar above the transfer list that shows the server's tip for a failure. Main thread.
class ErrorTipBar final : public ui::View {
 public:
  ErrorTipBar(const ZVClientERRinfo& tip, double width, std::function<void()> open,
              std::function<void()> close);
};

}  // namespace transfers
