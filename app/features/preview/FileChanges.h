#pragma once

#include "platform/foundation/NotificationCenter.h"
#include "sdk/cloud/model/ModelTypes.h"

namespace ui {
class ViewController;
}

/// Changes to one file that other screens must hear of. Main thread.
namespace preview {

/// Asks for a new name. After a success the file has it, and kFileStatusChangedNotification tells.
void renameFile(ui::ViewController& page, const ZelvarFilePtr& file);
/// The new name, when that notification is about a rename of this file; else null.
QString newNameIn(const platform::Notification& note, const ZelvarFile& file);

}  // namespace preview
