#pragma once

#include "platform/ui/view/Label.h"

namespace transfers {

/// The grey band with a count above a section of tasks. Main thread.
class SectionHeader final : public ui::View {
 public:
  explicit SectionHeader(const QString& text = {});

  void setText(const QString& text) { label_->setText(text); }
  /// At the right end.
  void setButton(ui::ViewPtr button) { button_ = add(std::move(button)); }

  void layout() override;

 private:
  const std::shared_ptr<ui::Label> label_;
  ui::ViewPtr button_;
};

}  // namespace transfers
