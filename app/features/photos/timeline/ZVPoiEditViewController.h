#pragma once

#include "platform/foundation/Error.h"
#include "platform/foundation/queues/Timer.h"
#include "platform/ui/lists/TableView.h"
#include "platform/ui/pages/SearchController.h"
#include "platform/ui/view/Label.h"
#include "sdk/cloud/model/ModelTypes.h"

/// Changes the place at which photos were taken: offers the places near them, or those that a
/// search finds. A choice is saved at once and closes the page. Main thread.
class ZVPoiEditViewController final : public ui::ViewController,
                                      public ui::TableDataSource,
                                      public ui::TableDelegate {
 public:
  explicit ZVPoiEditViewController(ZelvarFileList itemArray);

  void viewDidLoad() override;
  void viewDidLayoutSubviews() override;
  void viewDidAppear(bool) override { searchBar_->field().becomeFocus(); }

 private:
  using PlacesBlock = std::function<void(ZelvarPOIList places, platform::Error error)>;

  void textChanged();
  void loadPlaces();
  void loadNearbyPlaces(const PlacesBlock& arrived);
  void showPlaces(const ZelvarPOIList& places, const QString& hintWhenEmpty);
  void save(const ZelvarPOIPtr& place);

  int numberOfRowsInSection(ui::TableView&, int) override;
  ui::CellPtr cellForRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override;
  std::optional<double> heightForRowAtIndexPath(ui::TableView&, ui::IndexPath) override;
  void didSelectRowAtIndexPath(ui::TableView& table, ui::IndexPath path) override;

  const ZelvarFileList itemArray_;
  const std::shared_ptr<ui::SearchBar> searchBar_ = std::make_shared<ui::SearchBar>();
  const std::shared_ptr<ui::TableView> tableView_ = std::make_shared<ui::TableView>();
  std::shared_ptr<ui::Label> hintLabel_;
  ZelvarPOIList places_;
  int newestRequest_ = 0;
  bool isSaving_ = false;
  platform::Timer typingPause_;
};
