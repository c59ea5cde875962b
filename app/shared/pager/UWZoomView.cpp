#include "app/shared/pager/UWZoomView.h"

#include "platform/foundation/queues/Queue.h"
#include "platform/ui/view/Drawing.h"

using platform::Queue;

namespace {

constexpr double kLeastMaximumZoom = 3;
constexpr double kDoubleTapZoom = 2;

/// Thumbnails of one picture differ in shape by their rounding.
bool isAboutEqual(QSizeF one, QSizeF other) {
  return std::abs(one.width() - other.width()) < 3 && std::abs(one.height() - other.height()) < 3;
}

using Copies = std::vector<QImage>;

/// Each half as large as the one before, as long as none is smaller than this.
Copies smallerCopies(QImage pixels, double leastWidth) {
  Copies copies;
  while (pixels.width() >= 2 * leastWidth) {
    pixels = pixels.scaled(pixels.size() / 2, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    copies.push_back(pixels);
  }
  return copies;
}

/// Painting at less than half the size skips pixels, which makes lines jagged. So this paints large
/// pictures from smaller copies, as soon as a worker has made them.
class LargePictureView final : public ui::ImageView {
 public:
  void paint(QPainter& painter, const QRectF& rect) override {
    const double width = painter.worldTransform().mapRect(rect).width();
    const QImage& full = image().pixels();
    if (width < 1 || full.width() < 2 * width) return ImageView::paint(painter, rect);
    if (std::exchange(copiedKey_, full.cacheKey()) != full.cacheKey()) makeCopies(full, width);
    const auto smallest = std::find_if(copies_.rbegin(), copies_.rend(),
                                       [&](const QImage& copy) { return copy.width() >= width; });
    const QImage& pixels = smallest == copies_.rend() ? full : *smallest;
    QRectF shown({}, rect.size().scaled(pixels.size(), Qt::KeepAspectRatio));
    shown.moveCenter(QRectF(pixels.rect()).center());
    ui::drawPixels(painter, rect, pixels, shown);
  }

 private:
  void makeCopies(const QImage& full, double width) {
    copies_.clear();
    const auto arrived = platform::onMain(weakly([this, key = copiedKey_](const Copies& copies) {
      if (key != copiedKey_) return;
      copies_ = copies;
      setNeedsDisplay();
    }));
    const auto work = [=] { arrived(smallerCopies(full, width)); };
    Queue::main().async([work] { Queue::global().async(work); });  // not before this frame is done
  }

  Copies copies_;
  qint64 copiedKey_ = 0;
};

}  // namespace

UWZoomView::UWZoomView(const QRectF& frame)
    : ScrollView(frame), zoomImageView_(add(std::make_shared<LargePictureView>())) {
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
