#pragma once

#include "app/shared/filelist/ListLoader.h"
#include "app/shared/filelist/ZVBaseTypeViewController.h"

/// What tells the lists of the Files tab apart.
struct BrowserListTraits {
  const char* emptyImage;
  QString emptyText;
  QString emptyDetail = {};
  /// Statistics: an item was opened, a row's menu was opened. 0 reports nothing.
  int64_t tapCode = 0;
  int64_t menuCode = 0;
};

/// The base of the lists of the Files tab: loading, the empty view, statistics, and a strip of
/// controls below the search field. Main thread.
class BrowserListViewController : public ZVBaseTypeViewController {
 public:
  explicit BrowserListViewController(BrowserListTraits traits, TypeListKeys keys = {});

  /// Whether its items can be selected.
  virtual bool isEditable() const { return true; }
  /// Scrolls to what came last, wherever the order puts it, when the list is next loaded.
  void showNewest() { showsNewest_ = true; }
  void endLoadData(bool hasMore, const platform::Error& error) override;

 protected:
  /// The SDK's numbers.
  enum class Category { documents = 1, pictures = 2, music = 3, videos = 4 };
  using Arrange = std::function<ListLoader::Content(const ZelvarFileList& files)>;

  /// Takes the place of any request that is still running.
  void load(ListLoader::Request request);
  /// `arrange` runs off the main thread; without it the files are one section.
  void loadCategory(Category category, bool refresh, Arrange arrange = {});
  virtual void didLoad(ListLoader::Content& content, const ListLoader::Status& status);
  CloudLists shownLists() const override;
  /// For constructors. The strip keeps its height.
  void setTopStrip(ui::CellPtr strip);
  void reportTap() const;

  ZVEmptyView::Ptr makeEmptyView() override;
  void didSelectItemAtIndexPath(ui::CollectionView& list, ui::IndexPath path) override;
  void didClickedDropDownButton(ZVBaseListCollectionViewCell& cell, ui::Button& button) override;
  std::optional<QSizeF> headerSizeForSection(ui::CollectionView& list, int section) override;
  ui::CellPtr viewForElement(ui::CollectionView& list, ui::ElementKind kind,
                             ui::IndexPath path) override;

 private:
  const BrowserListTraits traits_;
  ListLoader loader_;
  std::optional<Category> category_;
  ui::CellPtr topStrip_;
  double topStripHeight_ = 0;
  bool showsNewest_ = false;
};
