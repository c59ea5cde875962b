#include "app/shared/views/messages/WaitingView.h"

#include "app/shared/views/Colors.h"
#include "app/shared/views/PageValues.h"
#include "app/shared/views/messages/XKActivityIndicatorView.h"
#include "base/Process.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Label.h"

namespace {

struct WaitingViews : PageValues<ui::ViewPtr> {};

class WaitingView final : public ui::View {
 public:
  WaitingView() {
    setResizing(ui::kFills);
    indicator_->setImage(ui::Image::named("loading_content").tinted(colors::detail));
    indicator_->startAnimating();
    label_->setAlignment(Qt::AlignHCenter);
  }

  void layout() override {
    constexpr double kSide = 38;
    constexpr double kGap = 10;
    constexpr double kLine = 20;
    const double top = (height() - kSide - kGap - kLine) / 2;
    indicator_->setFrame({(width() - kSide) / 2, top, kSide, kSide});
    label_->setFrame({50, top + kSide + kGap, width() - 100, kLine});
  }

 private:
  const std::shared_ptr<XKActivityIndicatorView> indicator_ =
      add(std::make_shared<XKActivityIndicatorView>());
  const std::shared_ptr<ui::Label> label_ =
      add(std::make_shared<ui::Label>("正在加载...", ui::systemFont(14), colors::detail));
};

}  // namespace

ui::ViewPtr getCloudWaitingView(ui::ViewController& page) {
  ui::ViewPtr& view = (*base::shared<WaitingViews>())[page];
  if (!view) view = std::make_shared<WaitingView>();
  return view;
}

void setCloudWaitingView(ui::ViewController& page, ui::ViewPtr view) {
  (*base::shared<WaitingViews>())[page] = std::move(view);
}

void showWaitingView(ui::ViewController& page) {
  page.view()->add(getCloudWaitingView(page))->setFrame(page.view()->bounds());
}

void hideWaitingView(ui::ViewController& page) {
  getCloudWaitingView(page)->removeFromParent();
}
