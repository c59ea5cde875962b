#pragma once

#include <optional>

#include "app/shared/images/TZImageManager.h"
#include "platform/ui/view/ImageView.h"

class TZImageView;

class TZImageViewDelegate {
 public:
  virtual ~TZImageViewDelegate() = default;
  /// `isCache` is true when the picture came from memory, before the request returned.
  virtual void TZImageViewImageDidLoad(TZImageView&, bool /*isCache*/,
                                       const platform::Error& /*error*/) {}
  virtual void TZImageViewImageLoading(TZImageView&, float /*progress*/) {}
};

enum class TZImageState { notStarted = 0, loading = 1, failed = 3, loaded = 4 };
enum class TZImageFade {
  never = 0,
  always = 1,
  unlessCached = 2,
};

/// Shows the picture of a request: a placeholder first, then the picture or a sign of failure. Made
/// to be used again in cells: what still loads for an earlier request is not shown. Main thread.
class TZImageView : public ui::View {
 public:
  explicit TZImageView(const QRectF& frame = {});
  ~TZImageView() override;

  // What to show. A key, if any, is set before the URL.
  void setRequest(const std::optional<TZImageRequest>& request);
  const std::optional<TZImageRequest>& request() const { return request_; }
  void setUrl(const QString& url);
  QString url() const { return request_ ? request_->url() : QString(); }
  void setKey(const QString& key) { key_ = key; }
  const QString& key() const { return key_; }
  /// Shows this one and forgets the request.
  void setImage(const ui::Image& image);
  const ui::Image& image() const { return imageView_->image(); }
  TZImageState state() const { return state_; }

  void setDelegate(ui::Weak<TZImageViewDelegate> delegate) { delegate_ = delegate; }

  // How to show it: read when a load begins, so set these before the request.
  ui::Image loadingImage;
  ui::Image failureImage;
  TZImageFade fadeMode = TZImageFade::unlessCached;
  int scaleMode = kScaleAspectFill;
  /// Which part stays when the picture is cut: 0 is left or top, 1 right or bottom.
  QPointF focus{0.5, 0.5};
  /// Drawn at the view's size before it is shown, off the main thread.
  bool usePredraw = true;
  TZImageCacheFiter cacheFiter = TZImageUtil::intelligentFiter();
  QMarginsF resizableCapInsets;
  bool resizableCenter = false;
  /// Off: a view that shows a placeholder never loads.
  bool reloadIfBoundsChange = true;
  bool isBlur = false;
  double blurRadius = 0.3;
  QColor blurTintColor;
  bool isGray = false;

  /// In the place of the operations that the fields above ask for; empty to go back to those.
  void setCustomOperationList(const TZImageOperations& operations);
  TZImageOperations operationList() const;

  /// Lies over the picture, as large as the view.
  void setMaskView(ui::ViewPtr view);
  const ui::ViewPtr& maskView() const { return maskView_; }
  void setMaskImage(const ui::Image& image);
  ui::Image maskImage() const;

  const std::shared_ptr<ui::ImageView>& imageView() const { return imageView_; }
  ui::ContentMode contentMode() const { return imageView_->contentMode(); }
  void setContentMode(ui::ContentMode mode) { imageView_->setContentMode(mode); }

  /// The key that the sizes of one picture share, whose URLs end in a slash and a number.
  static QString keyForUrl(const QString& url);
  static QString MD5String(const QString& text) { return md5Hash(text); }

  /// While its size changes with every frame the picture is scaled without smoothing, which takes
  /// a third of the time.
  void setZooming(bool zooming);

  void layout() override;
  QSizeF sizeThatFits(QSizeF available) const override;

 private:
  struct Arrival;
  class Picture;

  bool isReadyToLoad() const;
  void load();
  void stopWaiting();
  void arrived(const Arrival& arrival, const ui::Image& image, const platform::Error& error,
               float progress);
  void show(const ui::Image& image, bool fades = false);
  void placeImage();
  QSizeF requestedSize() const;
  TZImageOperations defaultOperationList() const;

  const std::shared_ptr<ui::ImageView> imageView_;
  ui::ViewPtr maskView_;
  ui::Weak<TZImageViewDelegate> delegate_;
  std::optional<TZImageRequest> request_;
  QString key_;
  TZImageState state_ = TZImageState::notStarted;
  std::weak_ptr<TZImageManager> manager_;
  TZImageManager::Waiter waiter_;
  TZImageOperations customOperationList_;
};
