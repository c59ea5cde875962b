#pragma once

#include "app/features/login/register/RegisterContext.h"
#include "app/features/login/register/RegisterErrorViewController.h"
#include "platform/ui/text/TextField.h"

namespace ui {
class BarItem;
}

/// The first page of a registration: checks the phone number and has an SMS code sent to it. Main
/// thread.
class RegisterPhoneNumberViewController final : public login::LoginPage,
                                                public RegisterContextDelegate,
                                                public RegisterErrorViewControllerDelegate,
                                                public ui::TextFieldDelegate {
 public:
  RegisterPhoneNumberViewController();

  void viewDidLoad() override;
  void viewDidAppear(bool) override { phoneNumberTextField_->becomeFocus(); }

 private:
  ui::ViewPtr addForm();
  void addAgreement(const ui::View& form);
  void chooseCountry();
  void updateCountryInfo(const QString& country, const QString& code);
  void updateNextStepButton();
  void nextAction();
  void reportUnsent(int result);

  void returnPressed(ui::TextField&) override { nextAction(); }
  void regCheck_secc() override;
  void regReqSmsCode_secc() override;
  void regReqSmsCode_needUpSms() override { endWaiting(); }
  void regFailed(int code, const QString& msg) override;
  void registerErrorViewControllerDidClickLogin() override;
  void registerErrorViewControllerDidClickReregister() override;

  const std::shared_ptr<RegisterContext> context_ = std::make_shared<RegisterContext>();
  QString countryCode_;
  std::shared_ptr<ui::Button> countryButton_;
  std::shared_ptr<ui::TextField> phoneNumberTextField_;
  std::shared_ptr<ui::Button> acceptButton_;
  std::shared_ptr<ui::BarItem> nextButton_;
};
