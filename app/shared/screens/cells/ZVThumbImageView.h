#pragma once

#include "app/shared/images/TZImageView.h"
#include "platform/ui/view/Label.h"

/// The thumbnail of an item, with signs over it: a star for favourites, a cloud for what is safe
/// there, the length of a video. Set what it shall say, then call reloadView(). Main thread.
class ZVThumbImageView final : public TZImageView {
 public:
  explicit ZVThumbImageView(const QRectF& frame = {});

  // Read by reloadView().
  bool clouded = false;
  bool stared = false;
  bool showVedio = false;
  /// The text at the left and the sign of a video at the right, instead of the other way round.
  bool leftText = false;
  QString timeString;
  // The look of the strip at the bottom; set before the first text.
  double timeFontSize = 12;
  double timeHeadIndent = 6;
  double bottomHeight = 22;

  void reloadView();
  /// Takes all signs away, for the next item.
  void cleran();

  void layout() override;

 private:
  using Icon = std::shared_ptr<ui::ImageView>;
  void showIcon(Icon& icon, bool shows, const char* name);

  Icon cloudIcon_;
  Icon starIcon_;
  Icon vedioIcon_;
  std::shared_ptr<ui::Label> timeLabel_;
  bool hasStrip_ = false;
};
