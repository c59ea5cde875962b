#include "app/shared/picker/ZVVideoQualityBar.h"

#include "app/shared/views/Colors.h"
#include "app/shared/views/drawing/ViewLines.h"
#include "platform/ui/view/Fonts.h"

namespace {

constexpr QSizeF kOptionSize(100, 30);
constexpr double kIndent = 4;
constexpr double kGap = 5;

}  // namespace

ZVVideoQualityBar::ZVVideoQualityBar(const QRectF& frame)
    : View(frame),
      highQualityButton_(addOption("高清视频", kIndent, false)),
      originQualityButton_(addOption("原画视频", kIndent + kOptionSize.width() + kGap, true)) {
  setBackgroundColor(colors::settingsPage);
  setResizing(ui::kFlexibleWidth | ui::kFlexibleTop);
  addTopLineWithColor(*this, {239, 239, 239});
  setIsOrigin(true);
}

std::shared_ptr<ui::Button> ZVVideoQualityBar::addOption(const QString& title, double x,
                                                         bool isOrigin) {
  const auto button = add(std::make_shared<ui::Button>(
      title, weakly([this, isOrigin](ui::Control&) { radioButtonClick(isOrigin); })));
  button->setFrame({{x, (height() - kOptionSize.height()) / 2}, kOptionSize});
  button->setFont(ui::systemFont(16));
  button->setTitleColor(Qt::black);
  button->setTitleInsets({3, 0, -3, 0});
  button->setImage(ui::Image::named("btn_radio_normal.png"));
  button->setImage(ui::Image::named("btn_radio_selected.png"), ui::ButtonState::selected);
  return button;
}

void ZVVideoQualityBar::setIsOrigin(bool isOrigin) {
  highQualityButton_->setSelected(!isOrigin);
  originQualityButton_->setSelected(isOrigin);
}

void ZVVideoQualityBar::radioButtonClick(bool isOrigin) {
  setIsOrigin(isOrigin);
  if (const auto delegate = delegate_.lock()) delegate->settingChanged(*this, isOrigin);
}
