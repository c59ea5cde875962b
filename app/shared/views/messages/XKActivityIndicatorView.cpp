#include "app/shared/views/messages/XKActivityIndicatorView.h"

namespace {

constexpr double kLargeSize = 37;

}  // namespace

XKActivityIndicatorView::XKActivityIndicatorView(const QRectF& frame)
    : Spinner(Qt::white, kLargeSize) {
  if (!frame.isNull()) setFrame(frame);
}

void XKActivityIndicatorView::setImage(const ui::Image& image) {
  imageSize_ = image.size();
  Spinner::setImage(image);
}

void XKActivityIndicatorView::paint(QPainter& painter, const QRectF& rect) {
  QRectF place = rect;
  if (!fitFrame_ && !imageSize_.isEmpty()) {
    place.setSize(imageSize_);
    place.moveCenter(rect.center());
  }
  Spinner::paint(painter, place);
}
