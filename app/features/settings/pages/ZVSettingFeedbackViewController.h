#pragma once

#include "app/routes/ZVSchemeHandlerDelegate.h"
#include "app/shared/screens/TablePage.h"
#include "platform/ui/text/TextView.h"

/// Sends the user's report and contact to the service, and the log with it. The report "sharelog"
/// offers the log to other programs instead. What was not sent is there again the next time, and
/// the contact always. Main thread.
class ZVSettingFeedbackViewController final : public TablePage,
                                              public ui::TextViewDelegate,
                                              public ZVSchemeHandlerDelegate {
 public:
  static ui::PagePtr viewControllerWithUserInfos(const QVariantMap&) {
    return std::make_shared<ZVSettingFeedbackViewController>();
  }
  ZVSettingFeedbackViewController();

  void viewWillAppear(bool) override;

 private:
  struct Row {
    ui::CellPtr cell;
    double height;
    double headerHeight;
    QString footer = {};
  };

  std::shared_ptr<ui::TextView> makeTextView(const QString& placeholder);
  ui::ViewPtr makeSendButton();
  void send();

  bool shouldChange(ui::TextView& view, ui::TextRange, const QString& replacement) override;
  void didChange(ui::TextView&) override;
  int numberOfSections(ui::TableView&) override { return static_cast<int>(rows_.size()); }
  int numberOfRowsInSection(ui::TableView&, int) override { return 1; }
  ui::CellPtr cellForRowAtIndexPath(ui::TableView&, ui::IndexPath path) override {
    return rows_[path.section].cell;
  }
  std::optional<double> heightForRowAtIndexPath(ui::TableView&, ui::IndexPath path) override {
    return rows_[path.section].height;
  }
  std::optional<double> heightForHeaderInSection(ui::TableView&, int section) override {
    return rows_[section].headerHeight;
  }
  QString titleForFooterInSection(ui::TableView&, int section) override {
    return rows_[section].footer;
  }

  const std::shared_ptr<ui::TextView> contentTextView_;
  const std::shared_ptr<ui::TextView> contactTextView_;
  /// A section each.
  const std::vector<Row> rows_;
  bool isSending_ = false;
};
