#include "app/features/login/LoginForm.h"

#include "app/features/login/LoginAccountHistoryTableViewCell.h"
#include "app/features/login/LoginControls.h"
#include "app/shared/images/TZImageView.h"
#include "app/shared/views/Colors.h"
#include "app/shared/views/drawing/ViewLines.h"
#include "platform/ui/touch/TapGesture.h"
#include "platform/ui/view/Fonts.h"
#include "sdk/cloud/model/ZelvarUser.h"

namespace login {
namespace {

constexpr double kRowHeight = 50;
constexpr double kFieldLeft = 60;
constexpr double kInset = 15;
constexpr double kButtonWidth = 18;
constexpr int kMaxHistoryRows = 2;
constexpr char kHistoryCell[] = "AccountHistoryCell";

}  // namespace

LoginForm::LoginForm()
    : accountRow_(add(std::make_shared<ui::View>())),
      passwordRow_(add(std::make_shared<ui::View>())),
      historyTable_(add(std::make_shared<ui::TableView>())),
      accountTextField_(addField(*accountRow_, "帐号", "请输入KX号或手机号")),
      passwordTextField_(addField(*passwordRow_, "密码", "请输入密码")),
      lastResponseTextField_(accountTextField_.get()) {
  drawAsBox(*this);
  addTopLineWithColor(*passwordRow_, colors::faint);
  passwordTextField_->setSecure(true);

  showHistoryButton_ = accountRow_->add(pictureButton(
      "ico_login_more.png",
      weakly([this] { switchToMode(mode_ == Mode::normal ? Mode::history : Mode::normal); })));
  const auto tap = std::make_shared<ui::TapGesture>();
  tap->addTarget(weakly([this](ui::Gesture&) { closeHistory(*accountTextField_); }));
  accountRow_->addGesture(tap);

  historyTable_->registerCell<LoginAccountHistoryTableViewCell>(kHistoryCell);
  historyTable_->setRowHeight(kRowHeight);
  historyTable_->setShowsSeparators(false);
  historyTable_->setScrollEnabled(false);
  historyTable_->setDataSource(this);
  historyTable_->setDelegate(this);
  adjustToMode();
}

std::shared_ptr<ui::TextField> LoginForm::addField(ui::View& row, const QString& caption,
                                                   const QString& placeholder) {
  const QFont font = ui::systemFont(16);
  row.add(std::make_shared<ui::Label>(caption, font, QColor(147, 147, 147)))
      ->setFrame({kInset, 0, kFieldLeft - kInset, kRowHeight});

  auto field = row.add(std::make_shared<ui::TextField>());
  field->setTextColor(Qt::black);
  field->setPlaceholder({{placeholder, font, QColor(226, 226, 226)}});
  field->setDelegate(this);
  field->on(ui::ControlEvent::editingChanged,
            weakly([this, field = field.get()](ui::Control&) { textChanged(*field); }));

  const auto clear = pictureButton("ico_login_clear.png",
                                   weakly([this, field = field.get()] { setText(*field, {}); }));
  clear->setFrame({0, 0, kButtonWidth, kRowHeight});
  clear->setHidden(true);
  field->setRightView(clear, ui::Showing::whileEditing);
  return field;
}

void LoginForm::layout() {
  accountRow_->setFrame({0, 0, width(), kRowHeight});
  passwordRow_->setFrame({0, kRowHeight, width(), kRowHeight});
  historyTable_->setFrame({0, kRowHeight, width(), height() - kRowHeight});

  const double right = width() - kInset;
  const double historyRoom = accountHistoryList_.isEmpty() ? 0 : kButtonWidth + 10;
  showHistoryButton_->setFrame({right - kButtonWidth, 0, kButtonWidth, kRowHeight});
  accountTextField_->setFrame({kFieldLeft, 0, right - historyRoom - kFieldLeft, kRowHeight});
  passwordTextField_->setFrame({kFieldLeft, 0, right - kFieldLeft, kRowHeight});
}

QSizeF LoginForm::intrinsicSize() const {
  return {-1, kRowHeight * (1 + (mode_ == Mode::history ? shownHistoryCount() : 1))};
}

// ---- The fields

void LoginForm::setText(ui::TextField& field, const QString& text) {
  field.setText(text);
  textChanged(field);
}

void LoginForm::textChanged(ui::TextField& field) {
  field.rightView()->setHidden(field.text().isEmpty());
  if (changed) changed();
}

void LoginForm::focusNextField() {
  if (mode_ != Mode::normal) return;
  (account().isEmpty() ? accountTextField_ : passwordTextField_)->becomeFocus();
}

void LoginForm::didBeginEditing(ui::TextField& field) {
  lastResponseTextField_ = &field;
}

void LoginForm::returnPressed(ui::TextField& field) {
  if (&field == accountTextField_.get()) {
    passwordTextField_->becomeFocus();
  } else if (!isComplete()) {
    endEditing();
  } else if (submitted) {
    submitted();
  }
}

// ---- The history

void LoginForm::setHistory(ZelvarUserList history) {
  accountHistoryList_ = std::move(history);
  if (accountHistoryList_.isEmpty()) switchToMode(Mode::normal);
  adjustToMode();
}

int LoginForm::shownHistoryCount() const {
  return std::min(static_cast<int>(accountHistoryList_.size()), kMaxHistoryRows);
}

void LoginForm::switchToMode(Mode mode) {
  if (mode == mode_) return;
  mode_ = mode;
  adjustToMode();
  if (mode == Mode::normal) {
    lastResponseTextField_->becomeFocus();
  } else {
    endEditing();
  }
}

void LoginForm::closeHistory(ui::TextField& focus) {
  if (mode_ != Mode::history) return;
  lastResponseTextField_ = &focus;
  switchToMode(Mode::normal);
}

void LoginForm::adjustToMode() {
  const bool showsHistory = mode_ == Mode::history;
  accountTextField_->setEnabled(!showsHistory);
  accountTextField_->setTakesTouches(!showsHistory);
  passwordRow_->setHidden(showsHistory);
  historyTable_->setHidden(!showsHistory);
  historyTable_->reload();
  showHistoryButton_->setHidden(accountHistoryList_.isEmpty());
  showHistoryButton_->setImage(
      ui::Image::named(showsHistory ? "ico_login_more_s.png" : "ico_login_more.png"));
  intrinsicSizeChanged();
  setNeedsLayout();
}

ui::CellPtr LoginForm::cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) {
  const ZelvarUserPtr user = accountHistoryList_.at(path.item);
  const auto cell = table.dequeue<LoginAccountHistoryTableViewCell>(kHistoryCell);
  cell->textLabel()->setText(QString::number(user->uin()));
  TZImageView& avatar = cell->avatarImageView();
  avatar.setImage(avatar.loadingImage);
  if (!user->logo().isEmpty()) avatar.setUrl(user->logo());
  cell->deleteAction = weakly([this, user] { deleteHistoryAccount(user); });
  return cell;
}

void LoginForm::didSelectRowAtIndexPath(ui::TableView&, ui::IndexPath path) {
  setAccount(QString::number(accountHistoryList_.at(path.item)->uin()));
  closeHistory(*passwordTextField_);
}

void LoginForm::deleteHistoryAccount(const ZelvarUserPtr& user) {
  if (historyAccountDeleted) historyAccountDeleted(user);
  if (account() == QString::number(user->uin())) setAccount({});
  ZelvarUserList rest = accountHistoryList_;
  rest.removeOne(user);
  setHistory(rest);
}

}  // namespace login
