#pragma once

#include "platform/ui/pages/ViewController.h"
#include "platform/ui/text/TextField.h"
#include "platform/ui/view/Window.h"

namespace ui {

class Button;

enum class AlertStyle { alert, sheet };
enum class AlertButton { normal, cancel, destructive };

/// A modal dialog: an alert in the middle or a sheet from below. Buttons count in the
/// order in which they were added; addCancel() makes number 0 of an alert. Several at once wait on
/// top of one another.
///
///   auto alert = Alert::make("删除文件", "删除后可在回收站找回");
///   alert->addCancel("取消");
///   alert->addButton("删除", AlertButton::destructive, [] { ... });
///   alert->show();
class Alert : public ViewController, public TextFieldDelegate {
 public:
  static std::shared_ptr<Alert> make(const QString& title, const QString& message = {},
                                     AlertStyle style = AlertStyle::alert);
  Alert(const QString& title, const QString& message, AlertStyle style);

  /// The run callable is called once after closing, and only when a person pressed it.
  int addButton(const QString& title, AlertButton kind = AlertButton::normal,
                std::function<void()> run = {});
  int addCancel(const QString& title, std::function<void()> run = {}) {
    return addButton(title, AlertButton::cancel, std::move(run));
  }
  /// Return in it presses the first button that does not cancel.
  std::shared_ptr<TextField> addTextField(const QString& placeholder, bool secure = false);
  int buttonCount() const { return static_cast<int>(choices_.size()); }
  int cancelIndex() const;
  AlertButton kindOf(int index) const { return choices_.at(index).kind; }
  /// May change while it is open.
  void setButtonEnabled(int index, bool enabled);
  const QString& message() const { return message_; }
  int tag() const { return tag_; }
  void setTag(int tag) { tag_ = tag; }

  /// Only a person does this, before it closes.
  void setPressed(std::function<void(int index)> pressed) { pressed_ = std::move(pressed); }
  /// Once, after it has closed; closed by code with the cancel index, as when it found no page.
  void setGone(std::function<void(int index)> gone) { gone_ = std::move(gone); }

  /// In the window of this page, or of the page that is shown.
  void show(ViewController* over = nullptr);
  /// By code: nothing counts as pressed.
  void close(bool animated = true);
  bool isOpen() const { return open_; }
  /// So long a person has had to see it.
  double secondsOpen() const;
  /// As if a person had pressed it.
  void press(int index);
  /// All that are open, the lowest first.
  static std::vector<std::shared_ptr<Alert>> open();

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewDidDisappear(bool animated) override;
  void viewDidLayoutSubviews() override;
  void touchesEnded(const Touch& touch) override;
  void returnPressed(TextField&) override;

 protected:
  void animatePresentation(bool in, Finished finished) override;

 private:
  struct Choice {
    QString title;
    AlertButton kind;
    std::function<void()> run;
    bool enabled = true;
    std::shared_ptr<Button> button;
  };

  std::vector<int> shownOrder() const;
  void closeWith(int index, bool pressed, bool animated);
  void build();
  void arrangeAlert();
  void arrangeSheet();

  QString message_;
  AlertStyle style_;
  std::vector<Choice> choices_;
  std::vector<std::shared_ptr<TextField>> fields_;
  std::function<void(int)> pressed_;
  std::function<void(int)> gone_;
  ViewPtr shade_;
  ViewPtr box_;
  ViewPtr cancelBox_;
  std::shared_ptr<class Label> titleLabel_;
  std::shared_ptr<class Label> messageLabel_;
  std::vector<ViewPtr> lines_;
  bool open_ = false;
  double openedAt_ = 0;
  int tag_ = 0;
};

}  // namespace ui
