#include "app/shared/transfers/SectionHeader.h"

#include "app/shared/transfers/TaskRows.h"
#include "app/shared/views/Colors.h"
#include "platform/ui/view/Fonts.h"

namespace transfers {

SectionHeader::SectionHeader(const QString& text)
    : label_(add(std::make_shared<ui::Label>(text, ui::systemFont(13), colors::detail))) {
  setBackgroundColor(colors::sectionTitle);
}

void SectionHeader::layout() {
  label_->setFrame(bounds().adjusted(15, 0, -15, 0));
  if (button_) button_->setFrame(QRectF(width() - 100, 0, 100, height()));
}

}  // namespace transfers
