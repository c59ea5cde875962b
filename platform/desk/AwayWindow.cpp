#include "platform/desk/AwayWindow.h"

#include "platform/events/Application.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Pictures.h"
#include "platform/ui/view/Theme.h"

namespace desk {
namespace {

using platform::Application;

/// A picture and two lines on black. Does what the second line says wherever it is tapped.
class AwayPage final : public ui::ViewController {
 public:
  AwayPage(ui::Image picture, QString title, QString hint, std::function<void()> tapped)
      : picture_(std::move(picture)),
        title_(std::move(title)),
        hint_(std::move(hint)),
        tapped_(std::move(tapped)) {}

  void viewDidLoad() override {
    view()->setBackgroundColor(ui::rgb(0x161A22));
    const double width = view()->width();
    const double middle = view()->height() * 0.4;
    view()->add(std::make_shared<ui::ImageView>(picture_))->setCenter({width / 2, middle});
    const auto addText = [&](const QString& text, double size, const QColor& color, double top) {
      const auto label =
          view()->add(std::make_shared<ui::Label>(text, ui::systemFont(size), color));
      label->setAlignment(Qt::AlignHCenter);
      label->setFrame({0, top, width, 24});
    };
    addText(title_, 17, Qt::white, middle + 56);
    addText(hint_, 14, ui::Theme::placeholder, middle + 88);
  }
  void touchesEnded(const ui::Touch&) override {
    const auto self = ui::strong(this);  // the way back takes the page away
    tapped_();
  }

 private:
  const ui::Image picture_;
  const QString title_;
  const QString hint_;
  const std::function<void()> tapped_;
};

}  // namespace

AwayWindow::AwayWindow() {
  window_->setLevel(ui::WindowLevel::phone);
  observer_.observe(platform::kAudioInterruption, [this](const platform::Notification& note) {
    isCalling_ = note.value("type").toInt() == 1;
    update();
  });
  for (const QString& step :
       {platform::kApplicationDidEnterBackground, platform::kApplicationWillEnterForeground}) {
    observer_.observe(
        step, [this, isAway = step == platform::kApplicationDidEnterBackground](const auto&) {
          isAppAway_ = isAway;
          update();
        });
  }
}

AwayWindow::~AwayWindow() {
  window_->setHidden(true);
}

void AwayWindow::update() {
  window_->setHidden(!isCalling_ && !isAppAway_);
  if (window_->isHidden()) return window_->setRootController(nullptr);
  if (isCalling_) {
    return window_->setRootController(
        std::make_shared<AwayPage>(ui::icon("phone", 64, ui::Theme::positive), "正在通话",
                                   "点按挂断", [] { setInCall(false); }));
  }
  window_->setRootController(
      std::make_shared<AwayPage>(ui::namedPicture("AppLaunch"), "Zelvar", "点按重新打开",
                                 [] { Application::shared()->enterForeground(); }));
}

void setInCall(bool isInCall) {
  Application& phone = *Application::shared();
  isInCall ? phone.resignActive() : phone.becomeActive();
  phone.interruptAudio(isInCall);
}

}  // namespace desk
