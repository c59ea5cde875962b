#pragma once

#include "app/shared/screens/TablePage.h"
#include "platform/ui/text/TextField.h"

/// A page that is one table of one section. Main thread.
class FormViewController : public TablePage {
 protected:
  explicit FormViewController(const QString& title);

  /// A picture over a line of text, above the rows.
  void setBanner(const char* picture, const QString& text);
  /// On the right of the navigation bar.
  void setBarButton(const QString& title, std::function<void()> tapped);
};

/// One whose only row takes the name of a folder. Return confirms it as the button on the right
/// does.
class NameFormViewController : public FormViewController, public ui::TextFieldDelegate {
 public:
  void viewDidLoad() override;
  void touchesEnded(const ui::Touch&) override { view()->endEditing(); }

 protected:
  NameFormViewController(const QString& title, const QString& confirmTitle)
      : FormViewController(title), confirmTitle_(confirmTitle) {}

  virtual void confirm() = 0;

  const std::shared_ptr<ui::TextField> textField = std::make_shared<ui::TextField>();

 private:
  int numberOfRowsInSection(ui::TableView&, int) override { return 1; }
  ui::CellPtr cellForRowAtIndexPath(ui::TableView&, ui::IndexPath) override { return row_; }
  void returnPressed(ui::TextField&) override { confirm(); }

  const QString confirmTitle_;
  const std::shared_ptr<ui::TableCell> row_ = std::make_shared<ui::TableCell>();
};
