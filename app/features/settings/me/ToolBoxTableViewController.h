#pragma once

#include "app/shared/screens/TablePage.h"
#include "platform/foundation/NotificationCenter.h"

class ToolBoxNormalTableViewCell;
class ToolBoxTableAccountCellView;
struct AdvertiseInfo;
namespace ui {
class Button;
class ImageView;
}  // namespace ui

/// The Me tab: the account, the activity button, and a row for each of the app's other tools. Main
/// thread.
class ToolBoxTableViewController final : public TablePage {
 public:
  ToolBoxTableViewController();

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewWillDisappear(bool animated) override;

 private:
  struct ToolBoxTableViewItem {
    QString itemName;
    const char* itemIcon;
    int64_t statCode;  // 0 for none
    std::function<void()> open;
    /// Adds what only this row shows.
    std::function<void(ToolBoxNormalTableViewCell&)> decorate = {};
  };
  using Section = std::vector<ToolBoxTableViewItem>;

  void setUpTableViewData();
  ToolBoxTableViewItem bannerRow(const AdvertiseInfo& info);
  Section toolRows(const QString& shareLinksManagerURL);
  void observeNotification();
  void checkRecycleBinOverDueNum();
  void jumpToDOZoz();

  void setUpActivityButton();
  void onActivitityIconPressed();
  void hideActRedDot();

  int numberOfSections(ui::TableView&) override;
  int numberOfRowsInSection(ui::TableView&, int section) override;
  ui::CellPtr cellForRowAtIndexPath(ui::TableView&, ui::IndexPath path) override;
  void didTapRow(ui::IndexPath path) override;

  std::vector<Section> sections_;
  std::shared_ptr<ToolBoxTableAccountCellView> accountCellView_;
  std::shared_ptr<ui::Button> activityButton_;
  std::shared_ptr<ui::ImageView> redDotView_;
  int64_t recycleBinOverdueNum_ = 0;
  bool isStWebRefreshed_ = false;
  platform::Observer observer_{this};  // while the tab is shown
  platform::Observer configObserver_{this};
};
