#pragma once

#include "app/features/files/groups/ZVGroupListViewController.h"

/// The grid of groups as the chooser of where pictures move. Present it in a navigation controller.
/// Main thread.
class ZVGroupChooseViewController final : public ZVGroupListViewController {
 public:
  using FinishBlock = std::function<void(const ZelvarGroupPtr& group)>;

  /// `finishBlock` runs as it begins to close, and only when a group was chosen.
  ZVGroupChooseViewController(ZelvarFileList files, FinishBlock finishBlock);

 private:
  void didSelectedObject(const ZelvarGroupPtr& group) override;
  std::shared_ptr<ZVCollectionViewFlowLayout> makeLayout() const override;
  ListViewClass headerClass() const override;

  const ZelvarFileList files_;
  const FinishBlock finishBlock_;
};
