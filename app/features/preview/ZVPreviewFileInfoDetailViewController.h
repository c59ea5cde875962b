#pragma once

#include "app/shared/pager/PreviewBarLook.h"
#include "app/shared/screens/TablePage.h"
#include "app/shared/views/messages/LoadingTip.h"
#include "platform/foundation/Error.h"
#include "platform/foundation/NotificationCenter.h"
#include "sdk/cloud/model/ModelTypes.h"

/// The details of one cloud file, and those that the camera wrote into a picture or video. A tap
/// on the name renames it, on the place edits that, on the path opens its folder. Main thread.
class ZVPreviewFileInfoDetailViewController final : public TablePage {
 public:
  using Details = std::function<void(ZelvarEXIFList details, platform::Error error)>;
  /// Any thread hears of them.
  static void fetchDetailsOf(const ZelvarFilePtr& file, const Details& arrived);

  explicit ZVPreviewFileInfoDetailViewController(ZelvarFilePtr currentFile);

  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewWillDisappear(bool animated) override;

 private:
  using Action = void (ZVPreviewFileInfoDetailViewController::*)();
  struct Row {
    QString title;
    QString value;
    Action action = nullptr;
  };

  bool hasPhotoDetails() const;
  void findFolder();
  void refreshFolders();
  void beginLoadData();
  void fetchDetails();
  void detailsArrived(const ZelvarEXIFList& details, const platform::Error& error);
  /// Rows without a value are left out.
  void setFileInfo();
  void renameAction();
  void placeAction();
  void pathAction();

  int numberOfRowsInSection(ui::TableView&, int section) override;
  ui::CellPtr cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override;
  std::optional<double> heightForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override;
  void didTapRow(ui::IndexPath path) override;

  const ZelvarFilePtr currentFile_;
  std::vector<Row> rows_;
  QString folder_;  // its path, once it is known
  bool hasLoadFailed_ = false;
  LoadingTip loadingTip_;
  PreviewBarLook barLook_;
  platform::Observer observer_{this};
};
