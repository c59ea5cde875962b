#pragma once

#include "app/common/items/ListItem.h"
#include "app/services/backup/engine/ZVBackupAssetItem.h"
#include "app/services/tasks/records/ZVTaskInfo.h"
#include "app/shared/transfers/TaskRows.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/DelayedCalls.h"
#include "platform/ui/lists/TableCell.h"

class CircleProgressView;
class TZImageView;

/// A row of the transfer list or of the backup page: picture, name, detail and a button for its
/// state. While it shows a task it follows that task's status and progress. Main thread.
class ZVTaskTableViewCell final : public ui::TableCell {
 public:
  ZVTaskTableViewCell();

  void setCurrentCellItem(const ZVTaskInfoPtr& task);
  /// The picture is that of the other, an asset or a cloud file.
  void setBackupAssetItem(const ZVBackupAssetItemPtr& item, const ListItem& shown);
  void showBackupSummary();
  void showFilteredPhotos(const transfers::FilteredCounts& counts);
  /// What it says changes with the time and the network. Nobody announces a backup item's progress.
  void updateTaskDetail();

  /// The state button was tapped.
  std::function<void()> accessoryButtonAction;

  size_t itemHash() const override;
  void prepareForReuse() override;
  void layout() override;

 private:
  void show(const transfers::RowContent& row);
  void updateIconImage(const ZVTaskInfo& task);
  void taskChanged(const platform::Notification& notification);

  const std::shared_ptr<TZImageView> headImageView_;
  const std::shared_ptr<ui::ImageView> prefixIcon_;
  const std::shared_ptr<ui::Label> exSpeedLabel_;
  const std::shared_ptr<ui::Button> stateButton_;
  const std::shared_ptr<CircleProgressView> ring_;
  ZVTaskInfoPtr task_;
  ZVBackupAssetItemPtr backupAssetItem_;
  bool showsBackup_ = false;
  platform::DelayedCalls calls_;
  platform::Observer observer_{this};
};
