#include "app/shared/share/menus/BottomMenuViewController.h"

#include "app/common/NotificationNames.h"
#include "app/services/account/ZVServiceManager.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/drawing/ImageBlurGlass.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/motion/Animate.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Window.h"

namespace {

constexpr double kSlideSeconds = 0.3;

/// The bottom of the view as seen through light frosted glass.
ui::Image frostedBottom(const ui::View& view, double height) {
  constexpr double kScale = 0.25;  // the blur leaves no detail anyway
  const QImage whole = view.picture(kScale).pixels();
  const int rows = std::min(whole.height(), qRound(height * kScale));
  const ui::Image bottom(whole.copy(0, whole.height() - rows, whole.width(), rows), kScale);
  return imgBluredWithRadius(bottom, 20, ui::rgb(0xF7F7F7, 0.85), 1.8);
}

}  // namespace

bool BottomMenuViewController::showInKeyWindow() {
  ui::Window* const window = ui::Screen::main().keyWindow();
  if (!window || typeid(*window) != typeid(ui::Window)) return false;
  showIn(*window);
  return true;
}

void BottomMenuViewController::showInPage(ui::ViewController& page) {
  page.addChild(ui::strong(this));
  showIn(*page.view());
}

void BottomMenuViewController::showIn(ui::View& host) {
  view()->setFrame(host.bounds());
  view()->setResizing(ui::kFills);

  panel_ = view()->add(std::make_shared<ui::View>(QRectF(0, 0, host.width(), 0)));
  const double height = buildPanel(*panel_);
  panel_->setFrame({0, host.height() - height, host.width(), height});
  panel_->setResizing(ui::kFlexibleWidth | ui::kFlexibleTop);
  panel_->setBackgroundColor(colors::settingsPage);
  panel_->setTransform(QTransform::fromTranslate(0, height));

  const auto glass = std::make_shared<ui::ImageView>(frostedBottom(host, height));
  glass->setFrame(panel_->bounds());
  glass->setResizing(ui::kFills);
  panel_->insert(glass, 0);
  host.endEditing();
  host.add(view());
}

bool BottomMenuViewController::isOnScreen() {
  return isViewLoaded() && view()->parent();
}

void BottomMenuViewController::viewDidLoad() {
  view()->setBackgroundColor(ui::rgb(0, 0));
  const auto outside = view()->add(std::make_shared<ui::Control>());
  outside->setFrame(view()->bounds());
  outside->setResizing(ui::kFills);
  outside->onTap(weakly([this](ui::Control&) { cancelButtonClick(); }));
  for (const QString& name : {kZVWillOpenUrlPage, kZVNotificationDoorClosed}) {
    observer_.observe(name, [this](const platform::Notification&) { dismissSelf(); });
  }
}

void BottomMenuViewController::viewDidAppear(bool) {
  if (std::exchange(hasAppeared_, true) || panelHidden_) return;
  ui::animate({.seconds = kSlideSeconds, .curve = ui::kLinear}, [this] {
    panel_->setTransform({});
    view()->setBackgroundColor(ui::rgb(0, 0.3));
  });
  didFirstAppear();
}

std::shared_ptr<ui::Button> BottomMenuViewController::addCancelButton(double y,
                                                                      const QColor& titleColor) {
  const auto button = panel_->add(std::make_shared<ui::Button>(
      QString("取消"), weakly([this](ui::Control&) { cancelButtonClick(); })));
  button->setFrame({0, y, panel_->width(), 50});
  button->setResizing(ui::kFlexibleWidth);
  button->setFont(ui::systemFont(18));
  button->setTitleColor(titleColor);
  return button;
}

void BottomMenuViewController::cancelButtonClick() {
  if (panelHidden_) return;
  close(true);
  didCancel();
}

void BottomMenuViewController::hidePanel(bool animated, std::function<void()> completion) {
  panelHidden_ = true;
  panel_->setTakesTouches(false);
  ui::animate(
      {.seconds = animated ? kSlideSeconds : 0, .curve = ui::kLinear},
      [this] {
        panel_->setTransform(QTransform::fromTranslate(0, panel_->height()));
        view()->setBackgroundColor(ui::rgb(0, 0));
      },
      [completion = std::move(completion)](bool) {
        if (completion) completion();
      });
}

void BottomMenuViewController::close(bool animated) {
  hidePanel(animated, weakly([this] { removeSelfVeiw(); }));
}

void BottomMenuViewController::dismissSelf() {
  const auto self = ui::strong(this);
  if (presented()) dismiss(false);
  removeSelfVeiw();
}

void BottomMenuViewController::removeSelfVeiw() {
  const auto self = ui::strong(this);
  panelHidden_ = true;
  if (isViewLoaded()) view()->removeFromParent();
  removeFromParent();
  if (const auto removed = std::exchange(removed_, nullptr)) removed();
}
