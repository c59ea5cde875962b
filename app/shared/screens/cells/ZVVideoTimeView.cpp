#include "app/shared/screens/cells/ZVVideoTimeView.h"

#include "platform/ui/view/Fonts.h"

ZVVideoTimeView::ZVVideoTimeView(const QRectF& frame)
    : ImageView(ui::Image::named("search_mask")),
      textLabel_(add(std::make_shared<ui::Label>(QString(), ui::systemFont(10), Qt::white))) {
  setFrame(frame);
}

void ZVVideoTimeView::layout() {
  textLabel_->setFrame(bounds().adjusted(leftSpace_, 0, 0, 0));
}
