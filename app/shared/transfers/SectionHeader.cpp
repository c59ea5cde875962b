#include "app/shared/transfers/SectionHeader.h"

#include "app/shared/transfers/TaskRows.h"
#include "platform/ui/view/Fonts.h"

namespace transfers {

SectionHeader::SectionHeader(const QString& text)
    : label_(add(std::make_shared<ui::Label>(text, ui::systemFont(13), kGrey))) {
  setBackgroundColor(QColor(241, 241, 245, 242));
}

void SectionHeader::layout() {
  label_->setFrame(bounds().adjusted(15, 0, -15, 0));
  if (button_) button_->setFrame(QRectF(width() - 100, 0, 100, height()));
}

}  // namespace transfers
