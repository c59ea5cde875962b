#pragma once

#include "platform/foundation/NotificationCenter.h"
#include "platform/foundation/queues/MergingTrigger.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/pages/BarItem.h"

/// The transfer button of a navigation bar, with its count and its mark for failures. Main thread.
class ZVTaskBarButtonItem final : public ui::Button {
 public:
  enum class Status { idle = 0, failed = 1, running = 2 };

  ZVTaskBarButtonItem();

  void setTaskStatus(Status status, qsizetype count);
  /// What the picker's photos fly into.
  const std::shared_ptr<ui::Label>& countLabel() const { return countLabel_; }

 private:
  const std::shared_ptr<ui::Label> countLabel_;
  const std::shared_ptr<ui::ImageView> warningIcon_;
};

/// Hands out the transfer buttons of the main screens and keeps all of them showing the state of
/// uploads, downloads and the automatic backup. Main thread.
class ZVTaskBarButtonItemManager {
 public:
  static const std::shared_ptr<ZVTaskBarButtonItemManager>& instance();
  ZVTaskBarButtonItemManager();

  /// A new button, which its screen owns. A tap opens the transfer list over the selected tab.
  std::shared_ptr<ui::BarItem> taskBarButtonItem();
  /// The one on screen; null when there is none.
  std::shared_ptr<ZVTaskBarButtonItem> currentShowBarButtonItem() const;

 private:
  struct Counts {
    bool hasFailed = false;
    qsizetype open = 0;
  };

  static void fetchCounts();
  void processButtonItem(Counts tasks);

  std::vector<std::weak_ptr<ZVTaskBarButtonItem>> buttons_;
  ZVTaskBarButtonItem::Status status_ = ZVTaskBarButtonItem::Status::idle;
  qsizetype count_ = 0;
  platform::MergingTrigger recompute_;
  platform::Observer observer_;
};
