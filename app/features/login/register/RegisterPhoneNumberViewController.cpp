#include "app/features/login/register/RegisterPhoneNumberViewController.h"

#include "app/common/LogModules.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/login/LoginControls.h"
#include "app/features/login/register/RegisterAgreementViewController.h"
#include "app/features/login/register/RegisterChooseCountryViewController.h"
#include "app/features/login/register/RegisterVerifyCodeViewController.h"
#include "app/shared/views/Colors.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/text/Text.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/Steps.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Pictures.h"
#include "platform/ui/view/Screen.h"

using namespace login;

namespace {

constexpr double kFormRowHeight = 45;
constexpr double kRowInset = 15;

}  // namespace

RegisterPhoneNumberViewController::RegisterPhoneNumberViewController()
    : LoginPage("填写手机号", colors::settingsPage) {}

void RegisterPhoneNumberViewController::viewDidLoad() {
  nextButton_ = addDoneButton("下一步", [this] { nextAction(); });
  addAgreement(*addForm());
  updateCountryInfo("中国", "86");
}

ui::ViewPtr RegisterPhoneNumberViewController::addForm() {
  const auto form = view()->add(std::make_shared<ui::View>());
  drawAsBox(*form);
  acrossPage(form).top(24).height(2 * kFormRowHeight);

  countryButton_ = form->add(linkButton({}, weakly([this] { chooseCountry(); })));
  countryButton_->setFont(ui::systemFont(16));
  countryButton_->setTitleColor(Qt::black);
  countryButton_->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
  countryButton_->setHitInsets({});
  ui::Pin(countryButton_).top().left(kRowInset).right().height(kFormRowHeight);
  const auto arrow = std::make_shared<ui::ImageView>(ui::icon("chevron-right", 18, colors::faint));
  ui::Pin(countryButton_->add(arrow)).right(10).centerY();

  const auto separator = form->add(std::make_shared<ui::View>());
  separator->setBackgroundColor(colors::faint);
  ui::Pin(separator).top(kFormRowHeight).left().right().height(ui::Screen::main().pixel());

  phoneNumberTextField_ = form->add(std::make_shared<ui::TextField>());
  phoneNumberTextField_->setPlaceholder({{"请输入手机号码", ui::systemFont(16), colors::faint}});
  phoneNumberTextField_->setClearButton(ui::Showing::whileEditing);
  phoneNumberTextField_->setDelegate(this);
  phoneNumberTextField_->on(ui::ControlEvent::editingChanged,
                            weakly([this](ui::Control&) { updateNextStepButton(); }));
  ui::Pin(phoneNumberTextField_).top(kFormRowHeight).left(kRowInset).right().bottom();
  return form;
}

void RegisterPhoneNumberViewController::addAgreement(const ui::View& form) {
  acceptButton_ =
      view()->add(pictureButton("checkbox_off.png", weakly([this] {
                                  acceptButton_->setSelected(!acceptButton_->isSelected());
                                  updateNextStepButton();
                                })));
  acceptButton_->setImage(ui::Image::named("checkbox_on.png"), ui::ButtonState::selected);
  acceptButton_->setSelected(true);
  ui::Pin(acceptButton_).below(&form, 16).left(kMargin).size({22, 22});

  const auto label = view()->add(
      std::make_shared<ui::Label>("已阅读并同意", ui::systemFont(13), colors::formText));
  ui::Pin(label).below(&form, 16).after(acceptButton_.get(), 8).height(22);
  const auto licenceButton =
      view()->add(linkButton("Zelvar使用条款和隐私政策",
                             weakly([this] { ui::push<RegisterAgreementViewController>(*this); })));
  ui::Pin(licenceButton).below(&form, 16).after(label.get(), 2).height(22);
}

void RegisterPhoneNumberViewController::chooseCountry() {
  ui::push<RegisterChooseCountryViewController>(
      *this, weakly([this](const QString& country, const QString& code) {
        updateCountryInfo(country, code);
      }));
}

void RegisterPhoneNumberViewController::updateCountryInfo(const QString& country,
                                                          const QString& code) {
  countryCode_ = code;
  countryButton_->setTitle(country + " +" + code);
}

void RegisterPhoneNumberViewController::updateNextStepButton() {
  nextButton_->setEnabled(acceptButton_->isSelected() && !phoneNumberTextField_->text().isEmpty());
}

void RegisterPhoneNumberViewController::nextAction() {
  if (!ui::isOnTop(*this) || !nextButton_->isEnabled()) return;
  context_->qelSdk()->resetRegProcess();
  // After a return from a later page, that page was the delegate.
  context_->delegate = this;
  context_->phoneNumber = platform::dialledNumber(phoneNumberTextField_->text());
  context_->countryCode = countryCode_;
  platform::logInfo(kModuleRegister, "当前注册的手机号码为: " + context_->phoneNumber);
  beginWaiting();
  reportUnsent(
      context_->qelSdk()->registerCheckAccount(context_->combinedNumber(), RegisterProcess::phone));
}

void RegisterPhoneNumberViewController::regCheck_secc() {
  const NewQelRegisterSdk& sdk = context_->qelSdk();
  reportUnsent(sdk->registerSubmitPhoneNo(sdk->phoneNoForReg(), "ZELVAR", "1.6.0.0"));
}

void RegisterPhoneNumberViewController::regReqSmsCode_secc() {
  ui::push<RegisterVerifyCodeViewController>(*this, context_);
}

void RegisterPhoneNumberViewController::reportUnsent(int result) {
  if (result != 0) regFailed(result, {});
}

void RegisterPhoneNumberViewController::regFailed(int code, const QString& msg) {
  const QString text = msg.isNull() ? RegisterContext::errorMessageWithCode(code) : msg;
  platform::logError(kModuleRegister,
                     QStringLiteral("注册失败|code=%1, err=%2").arg(code).arg(text));
  ui::push<RegisterErrorViewController>(*this, context_, cloudErrorWithCodeDesc(code, text), this);
}

void RegisterPhoneNumberViewController::registerErrorViewControllerDidClickLogin() {
  ui::NavigationController* const navigation = navigationController();
  navigation->pop(false);
  navigation->pop(true);
}

void RegisterPhoneNumberViewController::registerErrorViewControllerDidClickReregister() {
  navigationController()->pop(true);
}
