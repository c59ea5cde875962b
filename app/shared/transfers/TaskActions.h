#pragma once

#include "app/services/tasks/records/ZVTaskInfo.h"
#include "platform/ui/pages/ViewController.h"

/// What the user can ask of uploads, downloads and the automatic backup. Nothing here waits: the
/// managers queue the work and announce what comes of it. Main thread.
namespace transfers {

void startAll();
void pauseAll();
void clearFinished();
void clearFailed();
void retryFailed();

/// Pauses a task that runs, and starts one that doesn't, or tells why it can't. For an upload whose
/// folder was deleted, the user chooses another one first.
void toggle(const ZVTaskInfoPtr& task, ui::ViewController& page);
void remove(const ZVTaskInfoPtr& task);
/// The same for the automatic backup.
void toggleBackup();

}  // namespace transfers
