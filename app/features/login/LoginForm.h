#pragma once

#include "platform/ui/lists/TableView.h"
#include "platform/ui/text/TextField.h"
#include "sdk/cloud/model/ModelTypes.h"

namespace ui {
class Button;
}

namespace login {

/// The box of the login screen: the account row, and below it either the password row or the
/// accounts that have signed in here. It has a natural height. Main thread.
class LoginForm final : public ui::View,
                        public ui::TextFieldDelegate,
                        public ui::TableDataSource,
                        public ui::TableDelegate {
 public:
  LoginForm();

  std::function<void()> changed;
  /// Return was pressed in a complete form.
  std::function<void()> submitted;
  std::function<void(const ZelvarUserPtr&)> historyAccountDeleted;

  /// Phone numbers are also written with spaces.
  QString account() const { return accountTextField_->text().simplified().remove(' '); }
  QString password() const { return passwordTextField_->text(); }
  bool isComplete() const { return !account().isEmpty() && !password().isEmpty(); }

  void setAccount(const QString& account) { setText(*accountTextField_, account); }
  void clearPassword() { setText(*passwordTextField_, {}); }
  /// The newest first.
  void setHistory(ZelvarUserList history);
  /// Gives the keyboard to the field that is to be filled in next.
  void focusNextField();

  void layout() override;
  QSizeF intrinsicSize() const override;

 private:
  enum class Mode { normal, history };

  std::shared_ptr<ui::TextField> addField(ui::View& row, const QString& caption,
                                          const QString& placeholder);
  void setText(ui::TextField& field, const QString& text);
  void textChanged(ui::TextField& field);
  void switchToMode(Mode mode);
  void closeHistory(ui::TextField& focus);
  void adjustToMode();
  int shownHistoryCount() const;
  void deleteHistoryAccount(const ZelvarUserPtr& user);

  void didBeginEditing(ui::TextField& field) override;
  void returnPressed(ui::TextField& field) override;
  int numberOfRowsInSection(ui::TableView&, int) override { return shownHistoryCount(); }
  ui::CellPtr cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override;
  void didSelectRowAtIndexPath(ui::TableView&, ui::IndexPath path) override;

  const ui::ViewPtr accountRow_;
  const ui::ViewPtr passwordRow_;
  const std::shared_ptr<ui::TableView> historyTable_;
  const std::shared_ptr<ui::TextField> accountTextField_;
  const std::shared_ptr<ui::TextField> passwordTextField_;
  std::shared_ptr<ui::Button> showHistoryButton_;
  ui::TextField* lastResponseTextField_;
  ZelvarUserList accountHistoryList_;
  Mode mode_ = Mode::normal;
};

}  // namespace login
