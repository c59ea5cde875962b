#include "app/shared/views/controls/ZVShareAvatarView.h"

#include <array>

#include "platform/ui/view/Screen.h"

namespace {

struct Arrangement {
  /// 0 fills the view.
  double side;
  double radius;
  /// As shares of the free room: 0 is left or top, 1 right or bottom.
  std::array<QPointF, ZVShareAvatarView::kMostAvatars> places;
};

constexpr std::array<Arrangement, ZVShareAvatarView::kMostAvatars> kArrangements{{
    {0, 20, {}},
    {25, 12.5, {{{0, 0}, {1, 1}}}},
    {22, 11, {{{0.5, 0}, {0, 1}, {1, 1}}}},
    {21, 10.5, {{{0, 0}, {1, 0}, {0, 1}, {1, 1}}}},
}};

}  // namespace

ZVRoundAvatarView::ZVRoundAvatarView(double radius, double borderWidth, const QColor& borderColor)
    : circleLayer_(add(std::make_shared<ui::ShapeView>())) {
  setCornerRadius(radius);
  setClips(true);
  setTakesTouches(false);
  loadingImage = failureImage = ui::Image::named("user_avatar");
  circleLayer_->setStroke(borderColor, borderWidth);
}

void ZVRoundAvatarView::layout() {
  TZImageView::layout();
  QPainterPath ring;
  if (width() == height()) {
    ring.addEllipse(bounds());
  } else {
    ring.addRoundedRect(bounds(), cornerRadius(), cornerRadius());
  }
  circleLayer_->setFrame(bounds());
  circleLayer_->setPath(ring);
}

ZVShareAvatarView::ZVShareAvatarView(int imageNumber) {
  setTakesTouches(false);
  if (imageNumber < 1 || imageNumber > kMostAvatars) return;
  const double ring = 1 / ui::Screen::main().pixel() / 1.2;
  const double radius = kArrangements[imageNumber - 1].radius;
  for (int i = 0; i < imageNumber; ++i) {
    imageViews_.push_back(add(std::make_shared<ZVRoundAvatarView>(radius, ring)));
  }
}

void ZVShareAvatarView::setImageUrls(const QStringList& urls) {
  for (qsizetype i = 0; i < std::min(urls.size(), qsizetype(imageViews_.size())); ++i) {
    imageViews_[i]->setUrl(urls[i]);
  }
}

void ZVShareAvatarView::layout() {
  for (size_t i = 0; i < imageViews_.size(); ++i) {
    const Arrangement& arrangement = kArrangements[imageViews_.size() - 1];
    const QSizeF own = arrangement.side > 0 ? QSizeF(arrangement.side, arrangement.side) : size();
    const QSizeF room = size() - own;
    const QPointF place = arrangement.places[i];
    imageViews_[i]->setFrame({QPointF(place.x() * room.width(), place.y() * room.height()), own});
  }
}
