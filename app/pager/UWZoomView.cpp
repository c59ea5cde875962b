#include "app/pager/UWZoomView.h"

namespace {

constexpr double kLeastMaximumZoom = 3;
constexpr double kDoubleTapZoom = 2;

/// Thumbnails of one picture differ in shape by their rounding.
bool isAboutEqual(QSizeF one, QSizeF other) {
  return std::abs(one.width() - other.width()) < 3 && std::abs(one.height() - other.height()) < 3;
}

}  // namespace

UWZoomView::UWZoomView(const QRectF& frame)
    : ScrollView(frame), zoomImageView_(add(std::make_shared<ui::ImageView>())) {
  setDelegate(this);
  setShowsIndicators(false);
  pan().setDelegate(this);
  zoomImageView_->setContentMode(ui::ContentMode::fill);
  zoomImageView_->setClips(true);
  doubleTap_->addTarget(
      weakly([this](ui::Gesture& tap) { toggleZoom(tap.location(zoomImageView_.get())); }));
  addGesture(doubleTap_);
}

void UWZoomView::setImage(const ui::Image& image, bool animated, bool isSmall) {
  zoomImageView_->setImage(image);
  isSmall_ = isSmall;
  if (image && isAboutEqual(fittedSize(), fitted_)) return updateZoomRange();
  if (animated && window() && !fitted_.isEmpty()) return ui::animate(0.3, [&] { fitImage(); });
  fitImage();
}

void UWZoomView::layout() {
  if (size() != fittedTo_) fitImage();
}

QSizeF UWZoomView::fittedSize() const {
  const ui::Image& image = zoomImageView_->image();
  if (!image || size().isEmpty()) return {0, 0};
  if (!isSmall_) return image.size().scaled(size(), Qt::KeepAspectRatio);
  return image.size() * std::min(1.0, width() / image.size().width());
}

void UWZoomView::fitImage() {
  fitted_ = fittedSize();
  fittedTo_ = size();
  zoomImageView_->setBounds({{}, fitted_});
  updateZoomRange();
  setZoom(1);
}

/// Far enough to fill the view with a long picture, and to see each pixel as a point.
void UWZoomView::updateZoomRange() {
  if (fitted_.isEmpty() || isSmall_) return setZoomRange(1, 1);
  const double fills = std::max(width() / fitted_.width(), height() / fitted_.height());
  const double ownSize = zoomImageView_->image().pixels().width() / fitted_.width();
  setZoomRange(1, std::max({kLeastMaximumZoom, fills, ownSize}));
}

void UWZoomView::toggleZoom(QPointF at) {
  if (zoom() > 1 || fitted_.isEmpty()) return setZoom(1, true);
  QRectF part({}, size() / std::max(kDoubleTapZoom, width() / fitted_.width()));
  part.moveCenter(at);
  zoomTo(part, true);
}

bool UWZoomView::gestureShouldBegin(ui::Gesture&) {
  const auto pull = verticalPopPan_.lock();
  const bool isAtTop = offset().y() <= smallestOffset().y() + 0.5;
  return !(pull && pull->isEnabled() && isAtTop && pull->follows(pan().translation(this)));
}
