#include "app/shell/splash/ZVUserGuideViewController.h"

#include "app/common/settings/CloudUserDefaultsUtils.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/drawing/ImageResize.h"
#include "platform/ui/layout/Pin.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"

namespace {

struct GuidePage {
  const char* picture;
  const char* caption;
};
constexpr GuidePage kPages[] = {
    {"p1", "文件随身带"}, {"p2", "照片自动备份"}, {"p3", "与好友一起分享"}};
constexpr int kPageCount = std::size(kPages);

ui::ViewPtr viewOf(const GuidePage& page) {
  auto view = std::make_shared<ui::View>();
  const auto picture = view->add(std::make_shared<ui::ImageView>(ui::Image::named(page.picture)));
  ui::Pin(picture).centerX().centerY(-80);
  const auto caption = std::make_shared<ui::Label>(page.caption, ui::mediumFont(22));
  ui::Pin(view->add(caption)).centerX().below(picture.get(), 32);
  return view;
}

}  // namespace

void ZVUserGuideViewController::viewDidLoad() {
  view()->setBackgroundColor(Qt::white);
  const QSizeF size = view()->size();
  const auto scrollView = view()->add(std::make_shared<ui::ScrollView>(view()->bounds()));
  scrollView->setPaging(true);
  scrollView->setShowsIndicators(false);
  scrollView->setContentSize({size.width() * kPageCount, size.height()});
  scrollView->setDelegate(this);
  for (int index = 0; index < kPageCount; ++index) {
    const ui::ViewPtr page = scrollView->add(viewOf(kPages[index]));
    page->setFrame({QPointF(size.width() * index, 0), size});
    if (index == kPageCount - 1) addStartButton(*page);
  }

  pageControl_->setPages(kPageCount, 0);
  pageControl_->setTintColor(colors::link);
  ui::Pin(view()->add(pageControl_)).left().right().bottom(20).height(8);
}

void ZVUserGuideViewController::addStartButton(ui::View& lastPage) {
  const auto button = lastPage.add(
      std::make_shared<ui::Button>("立即体验", weakly([this](ui::Control&) { end(); })));
  button->setBackgroundImage(autoResizableImage(ui::Image::named("btn_nor")));
  button->setBackgroundImage(autoResizableImage(ui::Image::named("btn_pressed")),
                             ui::ButtonState::highlighted);
  button->setFont(ui::systemFont(17));
  button->setTitleColor(Qt::white);
  ui::Pin(button).centerX().bottom(64).size({240, 44});
}

void ZVUserGuideViewController::viewDidAppear(bool animated) {
  ZVSplashScreenViewController::viewDidAppear(animated);
  CloudUserDefaultsUtils::setBool(true, "__ZVUserGuideViewController__3.9___");
}

void ZVUserGuideViewController::didScroll(ui::ScrollView& scrollView) {
  pageControl_->setPages(kPageCount, qRound(scrollView.offset().x() / scrollView.width()));
}
