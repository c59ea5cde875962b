#pragma once

#include "app/features/login/LoginPage.h"
#include "app/features/login/register/RegisterContext.h"
#include "platform/foundation/queues/Timer.h"
#include "platform/ui/text/TextField.h"

/// The second page of a registration: takes the SMS code, and asks for another one after a
/// countdown. Main thread.
class RegisterVerifyCodeViewController final : public login::LoginPage,
                                               public RegisterContextDelegate,
                                               public ui::TextFieldDelegate {
 public:
  explicit RegisterVerifyCodeViewController(std::shared_ptr<RegisterContext> context);

  void viewDidLoad() override;
  void viewDidAppear(bool) override { smsTextField_->becomeFocus(); }

 private:
  void nextAction();
  void resendAction();
  void startCountdown(int seconds);
  void onTimer();

  void returnPressed(ui::TextField&) override { nextAction(); }
  void regReqSmsCode_nextResentTime(uint16_t seconds) override;
  void regCheckSmsCode_secc() override;
  void regFailed(int code, const QString& msg) override;

  const std::shared_ptr<RegisterContext> context_;
  std::shared_ptr<ui::TextField> smsTextField_;
  std::shared_ptr<ui::Button> resendButton_;
  int secondsToResend_ = 0;
  platform::Timer timer_;
};
