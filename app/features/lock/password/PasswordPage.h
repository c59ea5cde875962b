#pragma once

#include "app/shared/screens/settings/ZVSettingBaseViewController.h"
#include "platform/foundation/Error.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/text/TextField.h"

namespace lock {

/// The base of the pages that take a separate password: a box of secure fields over a button, and
/// one request at a time. Main thread.
class PasswordPage : public ZVSettingBaseViewController, public ui::TextFieldDelegate {
 public:
  void viewDidLoad() override;
  void viewDidAppear(bool animated) override;
  void viewWillDisappear(bool animated) override;
  void touchesEnded(const ui::Touch&) override { view()->endEditing(); }

 protected:
  struct Field {
    QString placeholder;
    /// At the left of the field.
    QString label{};
  };
  struct Form {
    QString title;
    std::vector<Field> fields;
    QString button = "确定";
    bool hasForgetButton = false;
  };

  explicit PasswordPage(Form form);

  /// Not called while a request is out.
  virtual void confirmAction() = 0;
  /// The password has turned out to be gone, perhaps by the reset page.
  virtual void passwordIsOff() {}
  /// Shows or hides the loading indicator.
  virtual void showBusy(bool busy);

  bool shouldChange(ui::TextField& field, ui::TextRange range, const QString& text) override;
  /// Leads to the next field; in the last one it confirms.
  void returnPressed(ui::TextField& field) override;

  ui::TextField& field(size_t index = 0) const { return *fields_[index]; }
  ui::Button& button() const { return *button_; }
  void submit();
  void setBusy(bool busy);
  /// Asks the service first: without a password every entry counts as wrong.
  void unlessOff(std::function<void()> next);

  /// An alert, after which the field gets the keyboard.
  void alertAndFocus(const QString& text, size_t index = 0);
  /// The same, with an empty field: the next try must not be added to this one.
  void refusePassword(const QString& text);
  /// Of the first two fields. Tells the user what is wrong, if anything is.
  bool hasValidNewPassword();
  /// For a verification that failed without a verdict on the password.
  static void showFailure(const platform::Error& error);

 private:
  ui::ViewPtr makeBox();
  void forgetPwdAction();

  const Form form_;
  std::vector<std::shared_ptr<ui::TextField>> fields_;
  std::shared_ptr<ui::Button> button_;
  bool isBusy_ = false;
  bool hasOpenedResetPage_ = false;
};

}  // namespace lock
