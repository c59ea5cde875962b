#pragma once

#include <QString>

#include "app/routes/ZVSchemeHandlerDelegate.h"

namespace route {

/// Opens any URL, as a link from outside would.
struct Link {
  QString url;
  ZVTransitionType transition = ZVTransitionType::push;
};

}  // namespace route
