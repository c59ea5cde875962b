#pragma once

#include "platform/ui/controls/Button.h"
#include "platform/ui/view/Label.h"

/// A button with a count in brackets behind its title. Main thread.
class ZVUploadCountButton final : public ui::Button {
 public:
  ZVUploadCountButton();

  const QString& countString() const { return countString_; }
  /// What is not a positive number shows no count.
  void setCountString(const QString& count) { relayout(countString_, count); }
  const std::shared_ptr<ui::Label>& countLabel() const { return countLabel_; }

  void layout() override;

 private:
  const std::shared_ptr<ui::Label> countLabel_;
  QString countString_;
};
