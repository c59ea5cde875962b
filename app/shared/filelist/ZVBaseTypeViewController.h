#pragma once

#include "app/common/items/ItemOrder.h"
#include "app/shared/filelist/FileActionsViewController.h"
#include "app/shared/filelist/TypeListViews.h"
#include "sdk/cloud/model/ModelTypes.h"

/// The numbers are stored.
enum class ListViewType : int64_t { list = 0, thumbnails = 1 };

/// The per-user defaults that remember a typed list's settings. Screens with the same keys follow
/// each other.
struct TypeListKeys {
  /// Null: always thumbnails.
  QString viewTypeKey = "LastTypeViewType";
  /// Null: never sorted.
  QString viewOrderKey = "LastTypeViewOrder";
};

/// The base of the screens that list cloud files and folders: rows or thumbnails, sorted, with a
/// tool bar and row actions. A screen changes switches in its constructor, asks for its data in
/// beginLoadData() and answers with showSections(). Main thread.
class ZVBaseTypeViewController : public FileActionsViewController, public ZVListActionViewDelegate {
 public:
  explicit ZVBaseTypeViewController(TypeListKeys keys = {});

  ListViewType viewType() const { return viewType_; }
  virtual void setViewType(ListViewType type);
  ItemOrder order() const { return order_; }
  virtual void setOrder(ItemOrder order);
  /// The screen offers no choice of order, and remembers none.
  bool aToZSortDisabled() const { return aToZSortDisabled_; }
  void setAToZSortDisabled(bool disabled) { aToZSortDisabled_ = disabled; }

  /// Sorts the sections, sets them with their headers and calls endLoadData(). Long lists are
  /// sorted in the background, and only the newest of several is shown.
  void showSections(ListSections sections, std::vector<ListHeader> headers = {},
                    bool hasMore = false);
  /// The same for an answer that is not the last of its request: the spinner keeps turning.
  void showInterimSections(ListSections sections, std::vector<ListHeader> headers = {});
  void hideRefreshView();

  void reloadThumbData() override;
  void showEmptyView() override;
  void refreshTitle() override;
  void setEditing(bool editing, bool animated = false, ui::Finished completion = {}) override;
  bool checkAllCheckedAndLeftBarTitle() override;
  std::shared_ptr<ui::NavigationItem> navigationItem() override;
  XKActivityIndicatorView* titleLoadingView() const override;
  void viewDidLoad() override;
  void viewWillAppear(bool animated) override;
  void viewWillLayoutSubviews() override;

 protected:
  /// A swiped row stays open.
  bool isAtRest() const override;
  virtual ListViewClass listCellClass() const {
    return ListViewClass::of<ZVBaseListCollectionViewCell>();
  }
  virtual ListViewClass thumbCellClass() const { return ListViewClass::of<ZVBaseTypeCell>(); }
  /// Bits of ListActionMenu.
  virtual int64_t listCellActionMenus() const {
    return kListActionRename | kListActionShare | kListActionDelete;
  }
  virtual QString footerViewText() const;
  virtual void setupEditNavigationItem() {}
  virtual void setupNormalNavigationItem();
  /// What the bar has outside of edit mode: nothing, or the way out of a page that a link has
  /// opened.
  const std::shared_ptr<ui::BarItem>& usualLeftItem() const { return usualLeftItem_; }
  virtual ItemOrder lastViewOrder() const;
  /// The item of the open row, which closes; null when the row has gone.
  ZelvarItemPtr closeActionView();
  /// Gives a row the action strip and the drop-down menu.
  void setUpRow(ZVBaseListCollectionViewCell& row);

  ListViewClass cellClass() const override;
  ListViewClass headerClass() const override { return ListViewClass::of<ZVBaseTypeRecentHeader>(); }
  std::shared_ptr<ZVCollectionViewFlowLayout> makeLayout() const override;
  void makeToolBarItems() override;
  bool offersMore(size_t, bool hasNote) const override { return !hasNote; }
  void didPressedListActionView(ZVBaseListActionView& view, int64_t menuItem) override;
  using FileActionsViewController::cellForItemAtIndexPath;
  ui::CellPtr cellForItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;
  ui::CellPtr viewForElement(ui::CollectionView& list, ui::ElementKind kind,
                             ui::IndexPath path) override;

 private:
  /// Data in one state, and an order for it.
  using SortState = std::pair<uint64_t, ItemOrder>;

  ListViewType lastViewType() const;
  void registerNotification();
  SortState sortState() const { return {sectionsVersion(), order_}; }
  void sortSectionArray();
  void sortAndSet(ListSections sections, std::vector<ListHeader> headers,
                  std::function<void()> done);
  void sortInBackground(ListSections sections, std::function<void(ListSections&)> done);

  const TypeListKeys keys_;
  ListViewType viewType_;
  ItemOrder order_ = ItemOrder::newestFirst;
  bool aToZSortDisabled_ = false;
  std::optional<SortState> sorted_;  // or being sorted
  /// Counts the calls of showSections(); background sorts that find another number are not needed.
  const std::shared_ptr<std::atomic<uint64_t>> newestAnswer_ =
      std::make_shared<std::atomic<uint64_t>>();
  std::shared_ptr<ZVBaseListActionView> actionView_;  // null when the rows have no actions
  std::shared_ptr<ui::BarItem> usualLeftItem_;
  platform::Observer observer_{this};
};
