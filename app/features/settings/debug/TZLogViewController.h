#pragma once

#include "platform/ui/lists/TableView.h"
#include "platform/ui/pages/ViewController.h"
#include "platform/ui/text/TextField.h"

/// The newest lines of today's log, newest first, as they were when the page opened. Its field
/// jumps to a text, filters with "grep TEXT" and ends the filter with "show all". Main thread.
class TZLogViewController final : public ui::ViewController,
                                  public ui::TableDataSource,
                                  public ui::TableDelegate,
                                  public ui::TextFieldDelegate {
 public:
  /// The last lines that are not empty, the last one first.
  static QStringList newestLines(const QByteArray& log, qsizetype most);

  void viewDidLoad() override;
  void viewDidLayoutSubviews() override;

 private:
  struct LogItem {
    QString text;
    double textHeight;
  };

  void loadAllLog();
  void addInputLine();
  void searchForString(const QString& text);
  void rightBarButtonAction();
  void didClearLog();
  const std::vector<LogItem>& shownItems() const { return grepped_ ? *grepped_ : loaded_; }

  int numberOfRowsInSection(ui::TableView&, int) override;
  ui::CellPtr cellForRowAtIndexPath(ui::TableView&, ui::IndexPath path) override;
  std::optional<double> heightForRowAtIndexPath(ui::TableView&, ui::IndexPath path) override;
  void returnPressed(ui::TextField& field) override;

  std::vector<LogItem> loaded_;
  std::optional<std::vector<LogItem>> grepped_;
  std::shared_ptr<ui::TableView> tableView_;
  std::shared_ptr<ui::TextField> inputField_;
  ui::ViewPtr actionButton_;
};
