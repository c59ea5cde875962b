#pragma once

#include "app/shared/images/TZImageView.h"
#include "platform/ui/view/ShapeView.h"

/// A member's picture with a ring around it. Main thread.
class ZVRoundAvatarView final : public TZImageView {
 public:
  /// The radius is that of the corners; a square view has a circular ring.
  ZVRoundAvatarView(double radius, double borderWidth, const QColor& borderColor = Qt::white);

  void layout() override;

 private:
  const std::shared_ptr<ui::ShapeView> circleLayer_;
};

/// One to four avatars in a square, in the place of a shared folder's icon. Main thread.
class ZVShareAvatarView final : public ui::View {
 public:
  static constexpr int kMostAvatars = 4;

  /// Any other number than 1 to 4 shows nothing.
  explicit ZVShareAvatarView(int imageNumber);

  /// Extra links are ignored; an avatar without one keeps its picture.
  void setImageUrls(const QStringList& urls);
  const std::vector<std::shared_ptr<ZVRoundAvatarView>>& imageViews() const { return imageViews_; }

  void layout() override;

 private:
  std::vector<std::shared_ptr<ZVRoundAvatarView>> imageViews_;
};
