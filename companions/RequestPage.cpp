#include "companions/RequestPage.h"

#include "platform/ui/controls/Button.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Label.h"
#include "platform/ui/view/Screen.h"
#include "platform/ui/view/Window.h"

namespace companions {
namespace {

constexpr double kMargin = 24;
constexpr double kGap = 12;
constexpr double kButtonHeight = 44;
constexpr double kPictureHeight = 160;
constexpr int kMostLines = 8;
constexpr int kLongestPicture = 1024;

double contentWidth() {
  return ui::Screen::main().size().width() - 2 * kMargin;
}

}  // namespace

void RequestPage::show(const QString& appName, const Request& request, Decided decided) {
  const auto window = std::make_shared<ui::Window>();
  window->setLevel(ui::WindowLevel::alert);
  window->setRootController(std::make_shared<RequestPage>(appName, request, std::move(decided)));
  window->setHidden(false);
}

RequestPage::RequestPage(QString appName, Request request, Decided decided)
    : appName_(std::move(appName)), request_(std::move(request)), decided_(std::move(decided)) {}

void RequestPage::viewDidLoad() {
  const QColor black = ui::rgb(0x222222);
  const QColor grey = ui::rgb(0x777777);
  view()->setBackgroundColor(Qt::white);  // thumbnails bring it with them
  addText(appName_, ui::boldFont(24), black);
  addText(request_.action, ui::systemFont(17), black);
  addText(request_.link.isEmpty()
              ? "这是本机上的模拟应用，内容不会发送给任何人"
              : "这是本机上的模拟应用。同意后会复制完整的链接，可在另一部手机的 打开 > 链接 粘贴",
          ui::systemFont(12), grey);
  nextY_ += kGap;
  addPicture(request_.picture.isEmpty() ? request_.thumbnail : request_.picture);
  addText(request_.title, ui::mediumFont(16), black);
  addText(request_.text, ui::systemFont(14), grey);
  addText(request_.link, ui::systemFont(12), grey);

  const double lastY = ui::Screen::main().size().height() - kMargin - kButtonHeight;
  addButton("同意", true, lastY - kGap - kButtonHeight);
  addButton("拒绝", false, lastY);
}

void RequestPage::addText(const QString& text, const QFont& font, const QColor& color) {
  if (text.isEmpty()) return;
  const auto label = view()->add(std::make_shared<ui::Label>(text, font, color));
  label->setLines(kMostLines);
  label->setAlignment(Qt::AlignHCenter);
  const double height = ui::measure(text, font, contentWidth(), kMostLines).height();
  label->setFrame({kMargin, nextY_, contentWidth(), height});
  nextY_ += height + kGap;
}

void RequestPage::addPicture(const QByteArray& file) {
  const ui::Image image = ui::Image::decoded(file, kLongestPicture);
  if (!image) return;
  const auto picture = view()->add(std::make_shared<ui::ImageView>(image));
  const double height = std::min(kPictureHeight, image.size().height());
  picture->setContentMode(ui::ContentMode::fit);
  picture->setFrame({kMargin, nextY_, contentWidth(), height});
  nextY_ += height + kGap;
}

void RequestPage::addButton(const QString& title, bool agrees, double y) {
  const auto button = view()->add(
      std::make_shared<ui::Button>(title, weakly([this, agrees](auto&&...) { finish(agrees); })));
  button->setFrame({kMargin, y, contentWidth(), kButtonHeight});
  button->setCornerRadius(6);
  button->setBackgroundColor(ui::rgb(agrees ? 0x2E9E6B : 0xF4F5F7));
  button->setTitleColor(ui::rgb(agrees ? 0xFFFFFF : 0x222222));
}

void RequestPage::finish(bool agreed) {
  if (!decided_) return;
  const Decided decided = std::exchange(decided_, {});
  view()->window()->setHidden(true);
  decided(agreed);
}

}  // namespace companions
