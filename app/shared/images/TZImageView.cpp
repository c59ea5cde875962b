#include "app/shared/images/TZImageView.h"

#include <cmath>

#include "app/common/device/CloudDeviceManager.h"
#include "app/common/device/CloudNetworkUtils.h"
#include "app/shared/images/TZImageCache.h"
#include "platform/foundation/NotificationCenter.h"
#include "platform/net/NetworkFacts.h"

using platform::Error;
using platform::NetworkFacts;
using ui::Image;

namespace {

constexpr double kFadeSeconds = 0.3;

}  // namespace

/// How the picture of one load came. Shared with the callback, which may run before or after the
/// request returns.
struct TZImageView::Arrival {
  bool fromCache = true;
  bool fades = false;
};

class TZImageView::Picture final : public ui::ImageView {
 public:
  void setZooming(bool zooming) { repaint(zooming_, zooming); }
  /// Calls back whenever the network comes.
  void whenOnline(const base::Block& block) {
    if (network_) return;
    network_ = std::make_unique<platform::Observer>();
    network_->observe(kCloudNetworkStatusChange, [block](const auto&) {
      if (CloudNetworkUtils::isNetworkEnable()) block();
    });
  }

  void paint(QPainter& painter, const QRectF& rect) override {
    if (!zooming_ || !image()) return ImageView::paint(painter, rect);
    const QRectF all = image().pixels().rect();
    QRectF shown({}, rect.size().scaled(all.size(), Qt::KeepAspectRatio));
    shown.moveCenter(all.center());
    const QPainter::RenderHints hints = painter.renderHints();
    painter.setRenderHints(hints, false);
    painter.drawImage(rect, image().pixels(), shown);
    painter.setRenderHints(hints);
  }

 private:
  bool zooming_ = false;
  std::unique_ptr<platform::Observer> network_;
};

TZImageView::TZImageView(const QRectF& frame)
    : View(frame), imageView_(add(std::make_shared<Picture>())) {
  imageView_->setClips(true);
  imageView_->setContentMode(ui::ContentMode::fill);
  setClips(true);
}

TZImageView::~TZImageView() {
  stopWaiting();
}

void TZImageView::setRequest(const std::optional<TZImageRequest>& request) {
  state_ = TZImageState::notStarted;
  if (request_ && request_ == request) return;
  stopWaiting();
  request_ = request;
  show({});
  setNeedsLayout();
}

void TZImageView::setUrl(const QString& url) {
  if (url.isEmpty()) {
    key_ = QString();
    return setRequest({});
  }
  setRequest(TZImageRequest::requestWithUrl(url, key_));
}

void TZImageView::setImage(const Image& image) {
  setRequest({});
  show(image);
}

void TZImageView::setCustomOperationList(const TZImageOperations& operations) {
  customOperationList_ = operations;
  show({});
  state_ = TZImageState::notStarted;
  setNeedsLayout();
  layoutNow();
}

void TZImageView::setZooming(bool zooming) {
  static_cast<Picture&>(*imageView_).setZooming(zooming);
}

void TZImageView::setMaskView(ui::ViewPtr view) {
  if (maskView_) maskView_->removeFromParent();
  maskView_ = std::move(view);
  if (maskView_) add(maskView_);
  setNeedsLayout();
}

void TZImageView::setMaskImage(const Image& image) {
  auto view = std::make_shared<ui::ImageView>(image);
  view->setFrame(bounds());
  view->setResizing(ui::kFills);
  setMaskView(std::move(view));
}

Image TZImageView::maskImage() const {
  const auto view = std::dynamic_pointer_cast<ui::ImageView>(maskView_);
  return view ? view->image() : Image();
}

void TZImageView::layout() {
  placeImage();
  if (state_ == TZImageState::notStarted && request_ && isReadyToLoad()) load();
  if (maskView_) maskView_->setFrame(bounds());
}

bool TZImageView::isReadyToLoad() const {
  // A picture that is to be drawn at the view's size waits until there is one.
  const bool predraws = usePredraw && !resizableCenter && resizableCapInsets.isNull();
  return !predraws || !customOperationList_.empty() || !bounds().isEmpty();
}

void TZImageView::load() {
  state_ = TZImageState::loading;
  const auto arrival = std::make_shared<Arrival>();
  arrival->fades = fadeMode == TZImageFade::always;
  // A picture that is loaded again, at another size, stays until the new one takes its place.
  const bool isShown = image() && !loadingImage;
  if (!isShown) show(loadingImage);
  if (loadingImage && !reloadIfBoundsChange) return;
  stopWaiting();
  manager_ = TZImageManager::shareInstance();
  waiter_ = manager_.lock()->imageWithRequest(
      *request_, requestedSize(), operationList(), cacheFiter,
      weakly([this, arrival, asked = *request_](const TZImageRequest& loaded, const Image& image,
                                                const Error& error, float progress) {
        if (request_ != asked) return;  // the view shows something else by now
        // Links to one picture share a load. The one that was tried may have expired.
        if (error && loaded != asked) return load();
        arrived(*arrival, image, error, progress);
      }));
  arrival->fromCache = false;
  if (fadeMode == TZImageFade::unlessCached) arrival->fades = !isShown;
}

void TZImageView::stopWaiting() {
  const auto manager = manager_.lock();
  if (manager && waiter_.number != 0) manager->forget(waiter_);
  waiter_ = {};
}

void TZImageView::arrived(const Arrival& arrival, const Image& image, const Error& error,
                          float progress) {
  const auto delegate = delegate_.lock();
  if (!image && !error) {
    if (delegate) delegate->TZImageViewImageLoading(*this, progress);
    return;
  }
  state_ = error ? TZImageState::failed : TZImageState::loaded;
  if (error && NetworkFacts::current().status == NetworkFacts::none) {
    static_cast<Picture&>(*imageView_).whenOnline([this] {
      if (state_ == TZImageState::failed) load();
    });
  }
  // Somebody looks at it: that keeps it in memory when many come that nobody has seen.
  if (!error && !arrival.fromCache) {
    TZImageCache::sharedInstance().hasCacheWithUrl(
        TZImageManager::keyForRequest(*request_, operationList()));
  }
  show(error ? failureImage : image, !error && arrival.fades);
  if (delegate) delegate->TZImageViewImageDidLoad(*this, arrival.fromCache, error);
}

void TZImageView::show(const Image& image, bool fades) {
  imageView_->setImage(image, fades ? kFadeSeconds : 0);
  placeImage();
}

void TZImageView::placeImage() {
  if (usePredraw) return imageView_->setFrame(bounds());
  if (!image()) return;
  imageView_->setFrame(
      TZImageUtil::resultRectFromInteralSize(image().size(), size(), scaleMode, focus));
}

QSizeF TZImageView::sizeThatFits(QSizeF) const {
  return image() ? image().size() : imageView_->size();
}

QSizeF TZImageView::requestedSize() const {
  return {std::ceil(width()), std::ceil(height())};
}

TZImageOperations TZImageView::operationList() const {
  return customOperationList_.empty() ? defaultOperationList() : customOperationList_;
}

TZImageOperations TZImageView::defaultOperationList() const {
  TZImageOperations list;
  if (isBlur) list.push_back(std::make_shared<TZImageBlurOperation>(blurRadius, blurTintColor));
  if (isGray) list.push_back(std::make_shared<TZImageGrayOperation>());
  if (resizableCenter) {
    list.push_back(std::make_shared<TZImageAutoResizableImageOperation>());
  } else if (!resizableCapInsets.isNull()) {
    list.insert(list.begin(), std::make_shared<TZImageResizableImageOperation>(resizableCapInsets));
  } else if (usePredraw) {
    list.push_back(std::make_shared<TZImagePredrawOperation>(requestedSize(), scaleMode, focus));
  }
  return list;
}

QString TZImageView::keyForUrl(const QString& url) {
  const qsizetype slash = url.lastIndexOf('/');
  const QString end = url.mid(slash + 1);
  const bool isSize = slash >= 0 && QString::number(end.toInt()) == end;
  return md5Hash(isSize ? url.left(slash) : url);
}
