#include "app/shell/tabs/BackupGuideView.h"

#include "app/shared/views/Colors.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Pictures.h"

namespace {

constexpr int kContentHeight = 476;
/// The height that is left is shared out in so many parts.
constexpr int kShares = 191;

std::shared_ptr<ui::Label> centredLabel(const QString& text, double size, const QColor& color) {
  const auto label = std::make_shared<ui::Label>(text, ui::systemFont(size), color);
  label->setAlignment(Qt::AlignCenter);
  label->setLines(0);
  return label;
}

}  // namespace

BackupGuideView::BackupGuideView(const QRectF& frame, std::function<void()> openSettings)
    : View(frame) {
  setBackgroundColor(Qt::white);
  const auto button =
      std::make_shared<ui::Button>("去设置", weakly([this, openSettings](auto&&...) {
                                     removeFromParent();
                                     openSettings();
                                   }));
  button->setTitleColor(Qt::white);
  button->setBackgroundImage(ui::namedPicture("open_btn_nor"));
  button->setBackgroundImage(ui::namedPicture("open_btn_pressed"), ui::ButtonState::highlighted);

  const int free = static_cast<int>(frame.height()) - kContentHeight;
  double bottom = 0;
  const auto stack = [&](const ui::ViewPtr& view, QSizeF size, int sharesAbove) {
    const int gap = free * sharesAbove / kShares;
    add(view)->setFrame({QPointF((frame.width() - size.width()) / 2, bottom + gap), size});
    bottom = view->frame().bottom();
  };
  const auto picture = std::make_shared<ui::ImageView>(ui::namedPicture("open_backup_image"));
  picture->setContentMode(ui::ContentMode::center);
  stack(picture, {306, 306}, 80);
  stack(centredLabel("照片自动备份", 27, Qt::black), {240, 27}, 36);
  stack(centredLabel("WiFi下将手机新拍摄的照片自动备份到Zelvar\n无需手动备份，不消耗手机流量", 15,
                     colors::caption),
        {320, 44}, 20);
  stack(button, {240, 104}, 0);
}
