#pragma once

#include "app/shared/share/ZVShareObject.h"
#include "app/shared/share/partners/PartnerApps.h"

/// Sends cloud items to a partner's app, as a link card or, where the app takes it, as the single
/// photo itself. Tells the user of failures. Main thread.
class ZVUIShareAction {
 public:
  using Completion = std::function<void(const platform::Error& error)>;

  static void shareTo(partners::Destination destination, const ZelvarItemList& items,
                      Completion completion);
  static partners::Message messageFor(partners::Destination destination,
                                      const ZVShareObject& object);
};
