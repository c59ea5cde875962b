#include "app/features/search/ZVSearchResultViewController.h"

#include "app/common/NotificationNames.h"
#include "app/features/search/FolderPaths.h"
#include "app/features/search/SearchCells.h"
#include "app/routes/Folder.h"
#include "app/routes/Note.h"
#include "app/routes/Photos.h"
#include "app/routes/Routes.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/views/messages/ZVEmptyView.h"
#include "platform/ui/pages/NavigationController.h"
#include "sdk/cloud/model/ZelvarDir.h"
#include "sdk/cloud/model/ZelvarNote.h"

using ui::IndexPath;

namespace {

using Row = ZVSearchListCollectionViewCell;
using Tile = ZVSearchImageCollectionViewCell;
using MoreTile = ZVSearchImageMoreCollectionViewCell;
using Header = ZVSearchHeaderCollectionReusableView;

constexpr int kTiles = 4;
constexpr double kTileSpacing = 1;

bool isMoreTile(IndexPath path) {
  return path.section != SearchResults::kByName && path.item == kTiles - 1;
}

/// Notes have pages of their own.
bool containerCanPreviewObject(const ListItem& item) {
  return dynamic_cast<const ZelvarFile*>(item.model()) &&
         !dynamic_cast<const ZelvarNote*>(item.model());
}

template <class... Cells>
void registerCells(ui::CollectionView& list) {
  (list.registerCell<Cells>(typeid(Cells).name()), ...);
}

template <class Cell>
std::shared_ptr<Cell> dequeue(ui::CollectionView& list) {
  return list.dequeue<Cell>(typeid(Cell).name());
}

}  // namespace

void ZVSearchResultViewController::addRoutes(PlaceSearch placeSearch) {
  routes::add<route::Search>([placeSearch](ui::ViewController& from, const route::Search& events) {
    // A link may ask for it anywhere: over a search, or where no stack could take a result.
    const bool isOpen = from.presented() || dynamic_cast<ui::SearchController*>(&from);
    if (isOpen || !from.navigationController()) return;
    const auto page = std::make_shared<ZVSearchResultViewController>(placeSearch, events);
    const auto search = std::make_shared<ui::SearchController>(page);
    search->setUpdater(page);
    search->setDelegate(page);
    search->searchBar().setDelegate(page);
    from.present(search, true);
  });
}

ZVSearchResultViewController::ZVSearchResultViewController(PlaceSearch placeSearch,
                                                           route::Search events)
    : events_(std::move(events)),
      results_(std::make_shared<SearchResults>(
          std::move(placeSearch),
          weakly([this](SearchResults::Change change) { resultsDidChange(change); }))),
      history_(std::make_shared<ZVSearchHistoryViewController>(this)) {}

// --- The view ---

void ZVSearchResultViewController::viewDidLoad() {
  setAdjustsScrollInsets(false);
  const auto layout = std::make_shared<ui::FlowLayout>();
  layout->setItemSize({view()->width(), Row::kHeight});
  layout->setItemSpacing(kTileSpacing);
  layout->setLineSpacing(0);
  collectionView_ = view()->add(std::make_shared<ui::CollectionView>(layout, view()->bounds()));
  collectionView_->setResizing(ui::kFills);
  collectionView_->setBackgroundColor(Qt::white);
  collectionView_->setAlwaysBounceVertical(true);
  registerCells<Row, Tile, MoreTile, Header>(*collectionView_);
  collectionView_->setDataSource(this);
  collectionView_->setDelegate(this);

  emptyView_ = collectionView_->add(
      ZVEmptyView::initWithEmptyText({}, ui::Image::named("img_empty_search")));
  emptyView_->setTakesTouches(false);
  ui::Label& sentence = *emptyView_->textLabel();
  sentence.setLines(2);
  sentence.setFrame(QRectF(sentence.frame().topLeft(), QSizeF(sentence.width(), 50)));
  emptyView_->setHidden(true);
  addChild(history_);
  history_->view()->setBackgroundColor(Qt::white);
  for (const ui::ViewPtr& cover : {ui::ViewPtr(emptyView_), view()->add(history_->view())}) {
    cover->setFrame(view()->bounds());
    cover->setResizing(ui::kFills);
  }
  observer_.observe(kFileRemovedNotification, [this](const auto& note) { fileListChange(note); });
}

/// Also after a result was open, where files and folders may have been renamed, and photos may have
/// been given another place.
void ZVSearchResultViewController::viewWillAppear(bool) {
  folderPaths_ = std::make_shared<FolderPaths>();
  results_->searchPoiPictures();
  collectionView_->reload();
}

ui::SearchController& ZVSearchResultViewController::searchController() const {
  return static_cast<ui::SearchController&>(*parent());
}

// --- The search bar ---

void ZVSearchResultViewController::updateSearchResults(ui::SearchController& search) {
  if (search.searchBar().text() != results_->searchText()) collectionView_->setOffset({0, 0});
  results_->setSearchText(search.searchBar().text());
}

void ZVSearchResultViewController::didPresentSearch(ui::SearchController&) {
  collectionView_->setInset({0, 0, 0, presenter().bottomGuideLength()});
  if (events_.didShow) events_.didShow();
}

void ZVSearchResultViewController::willDismissSearch(ui::SearchController&) {
  collectionView_->setTakesTouches(false);  // nothing opens from a search that is leaving
  if (events_.willHide) events_.willHide();
}

void ZVSearchResultViewController::didDismissSearch(ui::SearchController&) {
  if (events_.didHide) events_.didHide();
}

void ZVSearchResultViewController::zvSearchHistoryViewControllerCellDidClicked(
    const QString& text) {
  searchController().searchBar().setText(text);
}

void ZVSearchResultViewController::zvSearchHistoryViewControllerDidClickCleanHistory() {
  searchController().searchBar().endEditing();
}

void ZVSearchResultViewController::addSearchHistory() {
  history_->addSearchHistory(results_->searchText());
}

// --- The grid ---

void ZVSearchResultViewController::resultsDidChange(SearchResults::Change change) {
  // Photos come late and in many pages; a reload for them would cancel a tap on a row.
  constexpr int kPhotos = SearchResults::kByContent;
  ui::CollectionView& list = *collectionView_;
  if (change != SearchResults::Change::photosAdded) {
    list.reload();
  } else if (list.numberOfItems(kPhotos) != numberOfItemsInSection(list, kPhotos)) {
    ui::withoutAnimation([&] { list.update({}); });
  } else {
    list.reloadItems({{kPhotos, kTiles - 1}});
  }
  const ListSection& photos = items(kPhotos);
  for (; previewedPhotos_ < photos.size(); ++previewedPhotos_) {
    previewItems_.push_back(photos[previewedPhotos_]);
  }

  const QString& text = results_->searchText();
  history_->view()->setHidden(!text.isEmpty());
  emptyView_->setHidden(!results_->isEmptyResult());
  const QString nothing = results_->wasContentSearched()
                              ? "没有搜索到包含\"%@\"的文件或图片"
                              : "没有名称包含\"%@\"的文件\n未能搜索图片内容";
  emptyView_->textLabel()->setText(QString(nothing).replace("%@", text));
}

void ZVSearchResultViewController::fileListChange(const platform::Notification& note) {
  const auto removed = note.object.as<ZelvarItemList>();
  if (!removed) return;
  ItemSet gone;
  gone.addAll({removed->cbegin(), removed->cend()});
  std::erase_if(previewItems_, std::bind_front(&ItemSet::contains, &gone));
  results_->removeItems(gone);
  previewedPhotos_ = items(SearchResults::kByContent).size();
}

int ZVSearchResultViewController::numberOfItemsInSection(ui::CollectionView&, int section) {
  const int count = static_cast<int>(items(section).size());
  return section == SearchResults::kByName ? count : std::min(count, kTiles);
}

ui::CellPtr ZVSearchResultViewController::cellForItemAtIndexPath(ui::CollectionView& list,
                                                                 IndexPath path) {
  const ListItem& item = items(path.section)[path.item];
  if (path.section == SearchResults::kByName) {
    const auto row = dequeue<Row>(list);
    row->setZelvarItem(item.as<ZelvarItem>(), results_->searchText(), *folderPaths_);
    return row;
  }
  const auto more = isMoreTile(path) ? dequeue<MoreTile>(list) : nullptr;
  if (more) {
    const bool isByContent = path.section == SearchResults::kByContent;
    more->setNumber(isByContent ? results_->photosFound() : items(path.section).size());
  }
  const std::shared_ptr<Tile> tile = more ? more : dequeue<Tile>(list);
  tile->setZelvarItem(*item.as<ZelvarFile>());
  return tile;
}

ui::CellPtr ZVSearchResultViewController::viewForElement(ui::CollectionView& list, ui::ElementKind,
                                                         IndexPath path) {
  const QString title =
      path.section == SearchResults::kByPlace ? "位置包含\"%1\"的照片" : "照片中有%1";
  const auto header = dequeue<Header>(list);
  header->setTitle(title.arg(results_->searchText()));
  return header;
}

/// Rows have the layout's own size, so that 100,000 of them are not measured one by one.
std::optional<QSizeF> ZVSearchResultViewController::sizeForItemAtIndexPath(ui::CollectionView& list,
                                                                           IndexPath path) {
  if (path.section == SearchResults::kByName) return {};
  const double side = (list.width() - (kTiles - 1) * kTileSpacing) / kTiles;
  return QSizeF(side, side);
}

std::optional<QSizeF> ZVSearchResultViewController::headerSizeForSection(ui::CollectionView& list,
                                                                         int section) {
  if (section == SearchResults::kByName || items(section).empty()) return {};
  return QSizeF(list.width(), Header::kHeight);
}

// --- Opening results ---

void ZVSearchResultViewController::didSelectItemAtIndexPath(ui::CollectionView& list,
                                                            IndexPath path) {
  list.deselect(true);
  if (path.item >= std::ssize(items(path.section))) return;
  if (isMoreTile(path)) {
    using Source = route::Photos::Source;
    const Source source = path.section == SearchResults::kByPlace ? Source::place : Source::tag;
    return routes::open(presenter(),
                        route::Photos{.source = source, .name = results_->searchText()});
  }
  addSearchHistory();
  const ListItem item = items(path.section)[path.item];
  if (const auto note = item.as<ZelvarNote>()) {
    routes::open(presenter(), route::Note{.note = note});
  } else if (const auto dir = item.as<ZelvarDir>()) {
    routes::open(presenter(), route::Folder{.dirkey = dir->dirkey(), .name = dir->name()});
  } else {
    openPreview(path);
  }
}

void ZVSearchResultViewController::openPreview(IndexPath path) {
  const auto container = std::make_shared<ZVContainerViewController>();
  container->setDataSource(this);
  container->setDefaultStyle(kTransitionNone);
  const ListItem* const tapped = &items(path.section)[path.item];
  int index = 0;
  previewItems_.clear();
  for (const ListSection& section : results_->sectionObjects()) {
    for (const ListItem& item : section) {
      // By its place: the same photo may be in several sections.
      if (&item == tapped) index = static_cast<int>(previewItems_.size());
      if (containerCanPreviewObject(item)) previewItems_.push_back(item);
    }
  }
  previewedPhotos_ = items(SearchResults::kByContent).size();
  container->setCurrentPreviewItemIndex(index);
  presenter().navigationController()->push(container, true);
}

int ZVSearchResultViewController::numberOfItemsInContainerViewController(
    ZVContainerViewController&) {
  return static_cast<int>(previewItems_.size());
}

ListItem ZVSearchResultViewController::previewItemAtIndexPath(ZVContainerViewController&,
                                                              IndexPath path) {
  constexpr int kAhead = 5;
  if (path.item + kAhead >= std::ssize(previewItems_)) results_->loadMorePhotos();
  return path.item >= 0 && path.item < std::ssize(previewItems_) ? previewItems_[path.item]
                                                                 : ListItem();
}
