#include "app/features/photos/timeline/PhotoGridViewController.h"

#include <algorithm>

#include "app/common/items/PlaceCache.h"
#include "app/common/text/CloudDateFormatUtils.h"
#include "app/features/photos/timeline/PhotoDays.h"
#include "app/features/photos/timeline/PlaceLookup.h"
#include "app/routes/PlaceEditor.h"
#include "app/routes/Routes.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/screens/list/GridZoom.h"
#include "app/shared/views/bars/ZVToolBarItems.h"
#include "app/shared/views/controls/ZVSlider.h"
#include "platform/ui/pages/NavigationItem.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/Theme.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

/// The day at the left, the place at the right.
class DayHeader final : public ZVCollectionResuableHeaderView {
 public:
  DayHeader() {
    place->setAlignment(Qt::AlignRight);
    place->setTruncation(ui::Truncation::start);
  }

  void layout() override {
    ZVCollectionResuableHeaderView::layout();
    const QRectF line = textLabel()->frame();
    place->setFrame(line.adjusted(kDayWidth, 0, -kMargin, 0));
  }

  const std::shared_ptr<ui::Label> place = contentView()->add(
      std::make_shared<ui::Label>(QString(), ui::systemFont(12), ui::Theme::hintText));

 private:
  static constexpr double kDayWidth = 124;
  static constexpr double kMargin = 10;
};

}  // namespace

PhotoGridViewController::PhotoGridViewController()
    : ZVBaseTypeViewController({.viewTypeKey = {}, .viewOrderKey = {}}) {
  shouldUseLoadingTitleView = true;
  shouldUseZoomPinch = true;
  shouldPreloadThumb = true;
  indicatorSliderStyle = IndicatorSliderStyle::withText;
}

void PhotoGridViewController::viewDidLoad() {
  ZVBaseTypeViewController::viewDidLoad();
  collectionView()->setBackgroundColor(Qt::white);
  navigationItem()->setRightItem(defaultEditButtonItem());
}

// --- Loading ---

void PhotoGridViewController::load(ListLoader::Request request) {
  loader_.load(
      [request = std::move(request)](const ListLoader::Reply& reply) {
        PlaceCache::shared();  // read here, not when the first header shows
        request(reply);
      },
      weakly(std::bind_front(&PhotoGridViewController::didLoad, this)));
}

void PhotoGridViewController::didLoad(ListLoader::Content& content,
                                      const ListLoader::Status& status) {
  if (status.error) return endLoadData(false, status.error);
  if (status.finished) {
    return showSections(std::move(content.sections), std::move(content.headers), status.hasMore);
  }
  if (content.sections.empty()) return;  // what is not cached is not known to be empty
  showInterimSections(std::move(content.sections), std::move(content.headers));
}

/// Also after a deletion, which may leave a section with another first file.
void PhotoGridViewController::reloadThumbData() {
  ZVBaseTypeViewController::reloadThumbData();
  if (!placeLookup_) {
    placeLookup_ = std::make_shared<PlaceLookup>(weakly([this] { didLearnPlaces(); }));
  }
  placeLookup_->lookUp(sectionArray());
  contentDidChange();
}

// --- Places ---

QString PhotoGridViewController::placeOfSection(int section) const {
  const auto first = itemAt({section, 0}).as<ZelvarFile>();
  return first ? PlaceCache::shared()->poiStringWithFile(*first) : QString();
}

void PhotoGridViewController::didLearnPlaces() {
  if (collectionView()) {
    for (const ui::ViewPtr& child : collectionView()->children()) {
      if (auto* header = dynamic_cast<DayHeader*>(child.get())) {
        header->place->setText(placeOfSection(header->sectionIndex()));
      }
    }
  }
  contentDidChange();
}

// --- The look ---

ListViewClass PhotoGridViewController::thumbCellClass() const {
  return ListViewClass::of<ZVCollectionViewCell>();
}

ListViewClass PhotoGridViewController::headerClass() const {
  return ListViewClass::of<DayHeader>();
}

std::shared_ptr<ZVCollectionViewFlowLayout> PhotoGridViewController::makeLayout() const {
  const auto layout = std::make_shared<ZVCollectionViewFlowLayout>();
  layout->setPinsHeaders(true);
  return layout;
}

ui::CellPtr PhotoGridViewController::viewForElement(ui::CollectionView& list, ui::ElementKind kind,
                                                    ui::IndexPath path) {
  // The typed lists' grey headers are not wanted here; their footer is.
  if (kind == ui::ElementKind::footer) {
    return ZVBaseTypeViewController::viewForElement(list, kind, path);
  }
  const ui::CellPtr element = FileActionsViewController::viewForElement(list, kind, path);
  if (auto* header = dynamic_cast<DayHeader*>(element.get())) {
    header->place->setText(placeOfSection(path.section));
  }
  return element;
}

QString PhotoGridViewController::footerViewText() const {
  return QString("共%1项").arg(itemCount());
}

ZVEmptyView::Ptr PhotoGridViewController::makeEmptyView() {
  return ZVEmptyView::initWithEmptyImage(ui::Image::named("img_empty_photo"), "没有找到照片", {});
}

void PhotoGridViewController::resetSlider(ZVSlider& slider, const ListItem& item) {
  const double time = static_cast<double>(photos::takenAt(*item.as<ZelvarFile>())) / 1000;
  const QString month = CloudDateFormatUtils::getDateStringFromTimestamp(time, "MM");
  slider.monthLabel0()->setText(month.left(1));
  slider.monthLabel1()->setText(month.right(1));
  slider.dayAndYearLabel()->setText(
      CloudDateFormatUtils::getDateStringFromTimestamp(time, "dd日\nyyyy年"));
}

// --- Taps and actions ---

/// A tap on a small thumbnail only zooms in.
bool PhotoGridViewController::shouldPushToContainerViewController() const {
  return ZVBaseTypeViewController::shouldPushToContainerViewController() &&
         !gridZoom()->isZooming();
}

/// With the star where the preview has it.
void PhotoGridViewController::makeToolBarItems() {
  if (!bottomToolBarItems().empty()) return;
  ZVBaseTypeViewController::makeToolBarItems();
  favoriteItem =
      favoriteBarButtonItemWithTaget(weakly([this](ui::BarItem&) { favoriteItemAction(); }));
  ui::BarItems items = bottomToolBarItems();
  items.insert(std::ranges::find(items, deleteItem), {favoriteItem, flexibleSpaceBarButtonItem()});
  setBottomToolBarItems(items);
}

void PhotoGridViewController::moreItemAction() {
  showMoreSheet({{"修改地点", [this] { editPlaceAction(); }},
                 {"移动", [this] { moveItemAction(); }},
                 {kRenameTitle, [this] { renameItemAction(); }},
                 {"共享给好友", [this] { shareDirAction(); }}});
}

void PhotoGridViewController::editPlaceAction() {
  const ZelvarFileList files = actions::itemsOf<ZelvarFile>(selectedItems());
  setEditing(false);
  routes::open(*this, route::PlaceEditor{{files.begin(), files.end()}});
}
