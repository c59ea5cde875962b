#pragma once

#include "platform/ui/pages/ViewController.h"

namespace settings {

/// Offers today's log to other programs; a tip tells when that is not possible. Main thread.
void shareLog(ui::ViewController& over);

}  // namespace settings
