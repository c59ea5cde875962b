#include "app/shared/screens/cells/ZVThumbImageView.h"

#include "platform/ui/view/Fonts.h"

ZVThumbImageView::ZVThumbImageView(const QRectF& frame) : TZImageView(frame) {}

void ZVThumbImageView::showIcon(Icon& icon, bool shows, const char* name) {
  if (shows && !icon) icon = std::make_shared<ui::ImageView>(ui::Image::named(name));
  if (shows) {
    add(icon);
  } else if (icon) {
    icon->removeFromParent();
  }
}

void ZVThumbImageView::reloadView() {
  showIcon(starIcon_, stared, "ico_fav_photo.png");
  if (timeString.isEmpty() && !showVedio && !clouded) return;
  hasStrip_ = true;
  if (maskView()) add(maskView());  // to the top, below what follows
  if (!timeLabel_) {
    timeLabel_ =
        std::make_shared<ui::Label>(QString(), ui::systemFont(timeFontSize), QColor(Qt::white));
  }
  add(timeLabel_);
  timeLabel_->setText(timeString);
  timeLabel_->setAlignment(leftText ? Qt::AlignLeft : Qt::AlignRight);
  timeLabel_->setHidden(timeString.isEmpty());
  showIcon(vedioIcon_, showVedio, "backup_ico_vedio");
  showIcon(cloudIcon_, clouded, "cloud");
  setNeedsLayout();
}

void ZVThumbImageView::cleran() {
  clouded = stared = showVedio = false;
  timeString = QString();
  for (const Icon& icon : {cloudIcon_, starIcon_, vedioIcon_}) {
    if (icon) icon->removeFromParent();
  }
  if (timeLabel_) timeLabel_->setHidden(true);
}

void ZVThumbImageView::layout() {
  TZImageView::layout();
  if (!hasStrip_) return;
  const QRectF strip(0, height() - bottomHeight, width(), bottomHeight);
  if (maskView()) maskView()->setFrame(strip);
  if (timeLabel_) timeLabel_->setFrame(strip.adjusted(timeHeadIndent, 0, -timeHeadIndent, 0));
  if (vedioIcon_) {
    const double middle = timeHeadIndent + vedioIcon_->width() / 2;
    vedioIcon_->setCenter({leftText ? width() - middle : middle, strip.center().y()});
  }
  if (cloudIcon_) {
    const QSizeF icon = cloudIcon_->size();
    cloudIcon_->setFrame(
        QRectF(QPointF(width() - icon.width() - 6, height() - icon.height() - 3), icon));
  }
}
