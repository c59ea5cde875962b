#include "sdk/openplatform/headimage/UINotifyView.h"

#include "platform/ui/motion/Animate.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

namespace {

constexpr QSizeF kSize{280, 45};
constexpr double kIconSide = 18;
constexpr double kGap = 4;
constexpr double kLeastMargin = 8;

}  // namespace

UINotifyView::UINotifyView(const ui::Image& image, const QString& text) {
  const QFont font = ui::boldFont(14);
  const double iconWidth = image ? kIconSide + kGap : 0;
  const double textWidth = ui::measure(text, font).width();
  const double width = std::max(kSize.width(), iconWidth + textWidth + 2 * kLeastMargin);
  const double left = (width - iconWidth - textWidth) / 2;
  setFrame({0, 0, width, kSize.height()});
  setCornerRadius(10);
  setBackgroundColor(ui::rgb(0x000000, 0.75));
  setAlpha(0);
  add(std::make_shared<ui::ImageView>(image))
      ->setFrame({left, (height() - kIconSide) / 2, kIconSide, kIconSide});
  add(std::make_shared<ui::Label>(text, font, Qt::white))
      ->setFrame({left + iconWidth, 0, textWidth, height()});
}

void UINotifyView::presentWithDuration(double duration, double speed,
                                       std::function<void()> completion) {
  ui::animate(speed, [this] { setAlpha(1); });
  timer_.once(speed + duration, [=, this] {
    ui::animate(
        speed, [this] { setAlpha(0); },
        [completion](bool finished) {
          if (finished && completion) completion();
        });
  });
}
