#pragma once

#include <QColor>
#include <QString>
#include <optional>

#include "app/services/local/ZVAssetInfo.h"
#include "app/shared/views/Colors.h"

class ZVBackupAssetItem;
class ZVTaskInfo;

/// What the rows of the transfer list and of the backup page say. Main thread.
namespace transfers {

struct RowContent {
  enum class Button { none, pause, play, done };

  QString name;
  /// Follows the name, in the error colour.
  QString nameSuffix;
  QString detail;
  QColor detailColor = colors::detail;
  /// The name of the picture before the detail.
  QString prefixIcon;
  QString exSpeed;
  Button button = Button::none;
  /// Of the ring around the button.
  std::optional<double> progress;
};

RowContent rowOf(const ZVTaskInfo& task);
RowContent rowOf(const ZVBackupAssetItem& item);
/// The queue is also empty while the photos have not been compared with the cloud; that is not it.
bool isBackupComplete();
/// The one row that stands for the whole automatic backup.
RowContent backupSummaryRow();

/// What the smart filter leaves out of the backup; nothing while it is switched off.
struct FilteredCounts {
  size_t screenshots = 0;
  size_t lowQuality = 0;

  static FilteredCounts current();
  size_t total() const { return screenshots + lowQuality; }
};

/// Null once the asset has left the phone, which a record that has found it earlier does not
/// notice.
ZVAssetInfoPtr onPhone(const ZVAssetInfoPtr& asset);

}  // namespace transfers
