#pragma once

#include "app/shared/views/messages/ZVEmptyView.h"

namespace files {

/// When the whole drive turns out to be empty and another account has signed in on this phone, the
/// empty view names that account and offers to sign out. Main thread.
void addOtherAccountHint(const ZVEmptyView::Ptr& view);

}  // namespace files
