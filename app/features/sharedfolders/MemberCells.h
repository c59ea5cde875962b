#pragma once

#include "app/shared/images/TZImageView.h"
#include "platform/ui/lists/TableCell.h"
#include "platform/ui/view/Label.h"
#include "sdk/cloud/model/ModelTypes.h"

/// The row with the name of a shared folder. Main thread.
class GroupNameCell final : public ui::TableCell {
 public:
  GroupNameCell();
  void layout() override;
};

/// The row of a member. Main thread.
class ZVUserCell final : public ui::TableCell {
 public:
  /// The number stands for a missing name.
  static QString nameOf(const ZelvarUser& user);

  ZVUserCell();
  void setUser(const ZelvarUser& user, const ZelvarDir& rootDir);
  void layout() override;

 private:
  const std::shared_ptr<TZImageView> headerView_;
  const std::shared_ptr<ui::Label> countLabel_;
};
