#pragma once

#include "platform/ui/lists/TableView.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/text/TextField.h"

/// A page that is one table of one section. Main thread.
class FormViewController : public ui::ViewController,
                           public ui::TableDataSource,
                           public ui::TableDelegate {
 public:
  void viewDidLoad() override;

 protected:
  /// A picture over a line of text, above the rows.
  void setBanner(const char* picture, const QString& text);
  /// On the right of the navigation bar.
  void setBarButton(const QString& title, std::function<void()> tapped);

  const std::shared_ptr<ui::TableView> tableView = std::make_shared<ui::TableView>();
};

/// One whose only row takes the name of a folder.
class NameFormViewController : public FormViewController, public ui::TextFieldDelegate {
 public:
  void viewDidLoad() override;
  void touchesEnded(const ui::Touch&) override { view()->endEditing(); }

 protected:
  const std::shared_ptr<ui::TextField> textField = std::make_shared<ui::TextField>();

 private:
  int numberOfRowsInSection(ui::TableView&, int) override { return 1; }
  ui::CellPtr cellForRowAtIndexPath(ui::TableView&, ui::IndexPath) override { return row_; }
  void returnPressed(ui::TextField& field) override { field.resignFocus(); }

  const std::shared_ptr<ui::TableCell> row_ = std::make_shared<ui::TableCell>();
};
