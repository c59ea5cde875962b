#include "app/shared/views/guide/GuideViewController.h"

#include "app/shared/views/drawing/ViewFrame.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

GuideViewController::GuideViewController(QString text, Side side)
    : text_(std::move(text)), side_(side) {
  setPresentationStyle(ui::PresentationStyle::overFullScreen);
}

void GuideViewController::viewDidLoad() {
  constexpr double kRadius = 32;
  view()->setBackgroundColor(Qt::transparent);
  const auto veil = view()->add(std::make_shared<GuideGradientView>());
  veil->setFrame(view()->bounds());
  veil->setResizing(ui::kFills);
  veil->startColor = QColor::fromRgbF(0.09f, 0.12f, 0.17f, 0);
  veil->endColor = QColor::fromRgbF(0.09f, 0.12f, 0.17f, 0.8f);
  veil->centerPoint = buttonCenter;
  veil->radius = kRadius;
  veil->delegate = this;

  const bool isRight = side_ == Side::right;
  const auto arrow = veil->add(std::make_shared<ui::ImageView>(
      ui::Image::named(isRight ? "guide_right_arrow" : "guide_left_arrow")));
  setViewOrigin(*arrow, buttonCenter + QPointF(isRight ? kRadius : -kRadius - arrow->width(), 22));

  const auto label = veil->add(std::make_shared<ui::Label>(text_, ui::systemFont(16), Qt::white));
  label->sizeToFit();
  setTop(*label, bottom(*arrow) + 10);
  setCenterX(*label, isRight ? right(*arrow) : left(*arrow));
}

void GuideViewController::guideGradientViewDidClicked(GuideGradientView&) {
  if (const auto host = delegate.lock()) host->guideViewControllerDidCancel(*this);
}
