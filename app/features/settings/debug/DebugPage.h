#pragma once

#include "app/shared/screens/TablePage.h"

namespace settings {

/// A plain list of titles, each with an action and perhaps a check mark: the developers' pages.
/// Main thread.
class DebugPage : public TablePage {
 public:
  void viewWillAppear(bool) override { reload(); }

 protected:
  struct Entry {
    QString title;
    std::function<void()> action = {};
    bool isChecked = false;
  };

  explicit DebugPage(const QString& title) : TablePage(title, ui::TableStyle::plain) {}

  /// Asked whenever the page appears, and after each tap.
  virtual std::vector<Entry> menus() = 0;
  void goBack();

 private:
  void reload();
  int numberOfRowsInSection(ui::TableView&, int) override;
  ui::CellPtr cellForRowAtIndexPath(ui::TableView&, ui::IndexPath path) override;
  void didTapRow(ui::IndexPath path) override;

  std::vector<Entry> entries_;
};

}  // namespace settings
