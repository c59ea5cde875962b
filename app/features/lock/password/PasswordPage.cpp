#include "app/features/lock/password/PasswordPage.h"

#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/lock/Alerts.h"
#include "app/features/lock/ForgetButton.h"
#include "app/features/lock/password/ZVForgetSeparatePasswordViewController.h"
#include "app/features/lock/password/ZVSeparatePasswordManager.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "app/shared/views/transitions/CloudTransition.h"
#include "platform/ui/layout/Pin.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Screen.h"

namespace lock {
namespace {

constexpr qsizetype kShortestPassword = 6;
constexpr qsizetype kLongestPassword = 16;
constexpr double kMargin = 15;
constexpr double kRowHeight = 44;
constexpr double kTextInset = 12;
constexpr double kLabelWidth = 88;

std::shared_ptr<ui::TextField> makeField(const QString& placeholder) {
  auto field = std::make_shared<ui::TextField>();
  field->setFont(ui::systemFont(16));
  field->setPlaceholder(placeholder);
  field->setSecure(true);
  field->setClearButton(ui::Showing::whileEditing);
  return field;
}

std::shared_ptr<ui::Button> makeButton(const QString& title) {
  auto button = std::make_shared<ui::Button>(title);
  button->setFont(ui::boldFont(17));
  button->setTitleColor(Qt::white);
  button->setBackgroundImage(ui::Image::named("btn_blue.png"));
  button->setBackgroundImage(ui::Image::named("btn_blue_pressed"), ui::ButtonState::highlighted);
  return button;
}

}  // namespace

PasswordPage::PasswordPage(Form form) : form_(std::move(form)) {
  setTitle(form_.title);
  setReachesUnderBars(false);
  navigationItem()->setBackTitle("");
}

void PasswordPage::viewDidLoad() {
  ZVSettingBaseViewController::viewDidLoad();
  const ui::ViewPtr box = view()->add(makeBox());
  const double boxHeight = kRowHeight * static_cast<double>(fields_.size());
  ui::Pin(box).left(kMargin).right(kMargin).top(20).height(boxHeight);

  button_ = view()->add(makeButton(form_.button));
  button_->onTap(weakly([this](ui::Control&) { submit(); }));
  ui::Pin(button_).left(kMargin).right(kMargin).below(box.get(), 10).height(kRowHeight);

  if (!form_.hasForgetButton) return;
  ui::Pin(view()->add(makeForgetButton(weakly([this] { forgetPwdAction(); }))))
      .centerX()
      .below(button_.get())
      .size({kForgetButtonWidth, kRowHeight});
}

ui::ViewPtr PasswordPage::makeBox() {
  auto box = std::make_shared<ui::View>();
  box->setBackgroundColor(Qt::white);
  box->setCornerRadius(5);
  box->setBorder(1, colors::pressedRow);
  for (double top = 0; const auto& [placeholder, text] : form_.fields) {
    const auto field = fields_.emplace_back(box->add(makeField(placeholder)));
    field->setDelegate(this);
    const double left = kTextInset + (text.isEmpty() ? 0 : kLabelWidth);
    ui::Pin(field).left(left).right(5).top(top).height(kRowHeight);
    if (!text.isEmpty()) {
      ui::Pin(box->add(std::make_shared<ui::Label>(text, ui::boldFont(17), ui::rgb(0x404040))))
          .left(kTextInset)
          .top(top)
          .height(kRowHeight);
    }
    if (top > 0) {
      const auto line = box->add(std::make_shared<ui::View>());
      line->setBackgroundColor(colors::pressedRow);
      ui::Pin(line).left(kTextInset).right().top(top).height(ui::Screen::main().pixel());
    }
    top += kRowHeight;
  }
  return box;
}

void PasswordPage::viewDidAppear(bool) {
  field().becomeFocus();
  if (std::exchange(hasOpenedResetPage_, false)) unlessOff([] {});
}

void PasswordPage::viewWillDisappear(bool) {
  view()->endEditing();
  if (isBusy_) showBusy(false);
}

bool PasswordPage::shouldChange(ui::TextField& field, ui::TextRange range, const QString& text) {
  return field.text().size() - range.length + text.size() <= kLongestPassword;
}

void PasswordPage::returnPressed(ui::TextField& field) {
  const auto next =
      std::next(std::ranges::find(fields_, &field, [](const auto& each) { return each.get(); }));
  if (next == fields_.end()) return submit();
  (*next)->becomeFocus();
}

void PasswordPage::submit() {
  // The loading indicator lets touches through.
  if (!isBusy_) confirmAction();
}

void PasswordPage::setBusy(bool busy) {
  isBusy_ = busy;
  showBusy(busy);
}

void PasswordPage::showBusy(bool busy) {
  busy ? ZVMessageTip::loading("") : ZVMessageTip::hide(true);
}

void PasswordPage::unlessOff(std::function<void()> next) {
  const auto answered = [this, next](bool isOn, const platform::Error& error) {
    setBusy(false);
    isOn || error ? next() : passwordIsOff();
  };
  ZVSeparatePasswordManager::sharedManager()->pwdQuery(weakly(answered));
}

void PasswordPage::forgetPwdAction() {
  hasOpenedResetPage_ = true;
  displayViewController(*this, std::make_shared<ZVForgetSeparatePasswordViewController>(),
                        CloudTransitionStyle::plainPush, true);
}

void PasswordPage::alertAndFocus(const QString& text, size_t index) {
  view()->endEditing();
  showAlert(*this, text, weakly([this, index] { field(index).becomeFocus(); }));
}

void PasswordPage::refusePassword(const QString& text) {
  field().setText({});
  alertAndFocus(text);
}

bool PasswordPage::hasValidNewPassword() {
  const QString password = field(0).text();
  const QString repeated = field(1).text();
  if (password.isEmpty()) {
    alertAndFocus("密码输入框内容为空");
  } else if (repeated.isEmpty()) {
    alertAndFocus("确认密码输入框内容为空", 1);
  } else if (password != repeated || password.size() < kShortestPassword) {
    for (const auto& each : fields_) each->setText({});
    alertAndFocus(password != repeated ? "密码输入不一致,请重新输入" : "密码长度需要在6－16之间");
  } else {
    return true;
  }
  return false;
}

void PasswordPage::showFailure(const platform::Error& error) {
  ZVMessageTip::error(cloudErrorDesc(error, QString("出现错误，请重试 (%1)").arg(error.code)));
}

}  // namespace lock
