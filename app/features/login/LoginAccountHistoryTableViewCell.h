#pragma once

#include "platform/ui/lists/TableCell.h"

class TZImageView;

/// One account of the login history: its avatar, its number and a delete button. Main thread.
class LoginAccountHistoryTableViewCell final : public ui::TableCell {
 public:
  LoginAccountHistoryTableViewCell();

  TZImageView& avatarImageView() { return *avatarImageView_; }
  std::function<void()> deleteAction;

  void layout() override;

 private:
  const std::shared_ptr<TZImageView> avatarImageView_;
};
