#pragma once

#include "app/services/backup/filter/ZVPhotoFilterManager.h"
#include "platform/foundation/Error.h"

/// What the user's settings allow the automatic backup, read afresh at each call. Any thread.
namespace backup {

/// The codes of ZVAlbumBackupErrorDomain2.
enum ConditionError { kBackupOff = -1, kLowBattery = -2, kWrongNetwork = -3, kNoPhotoAccess = -4 };
/// Beside the error's text, its details hold these two.
inline const QString kFailureReasonKey = QStringLiteral("NSLocalizedFailureReason");
inline const QString kRecoverySuggestionKey = QStringLiteral("NSLocalizedRecoverySuggestion");

/// Why the backup may not run now; no error when it may.
platform::Error checkCondition();

/// Those that the user wants backed up, in their order.
ZVAssetInfoList admittedAssets(const ZVAssetInfoList& assets);

}  // namespace backup
