#include "app/shared/transfers/ErrorTipBar.h"

#include "app/shared/images/TZImageView.h"
#include "app/shared/transfers/ZVClientParamERRCodeTip.h"
#include "app/shared/views/Colors.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Screen.h"

namespace transfers {

ErrorTipBar::ErrorTipBar(const ZVClientERRinfo& tip, double width, std::function<void()> open,
                         std::function<void()> close) {
  constexpr double kHeight = 44;
  setFrame(QRectF(0, 0, width, kHeight));
  setBackgroundColor(colors::tip);
  const auto place = [](const auto& view, const QRectF& frame, int resizing) {
    view->setFrame(frame);
    view->setResizing(resizing);
    return view;
  };

  const auto area = place(add(std::make_shared<ui::Control>()), bounds(), ui::kFills);
  area->onTap([open = std::move(open)](ui::Control&) { open(); });
  const auto label = place(area->add(std::make_shared<ui::Label>()), QRectF(36, 7, width - 85, 30),
                           ui::kFlexibleWidth);
  label->setRuns({{tip.blackMessage + ' ', ui::systemFont(13), Qt::black},
                  {tip.blueMessage, ui::systemFont(13), QColor(43, 130, 218)}});
  if (!tip.iconURL.isEmpty()) {
    const auto icon = area->add(std::make_shared<TZImageView>(QRectF(10, 14, 21, 15)));
    icon->setTakesTouches(false);
    icon->setUrl(tip.iconURL);
  }

  const double pixel = ui::Screen::main().pixel();
  place(add(std::make_shared<ui::View>()), QRectF(0, kHeight - pixel, width, pixel),
        ui::kFlexibleWidth)
      ->setBackgroundColor(QColor(200, 227, 240));
  place(add(std::make_shared<ui::Button>(ui::Image::named("user_guide_close"),
                                         [close = std::move(close)](ui::Control&) { close(); })),
        QRectF(width - 49, 0, kHeight, kHeight), ui::kFlexibleLeft);
}

}  // namespace transfers
