#include "app/shared/screens/list/ListPreview.h"

#include "app/common/items/CloudItems.h"
#include "app/services/local/LocalMedia.h"
#include "app/shared/images/ItemPictures.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/screens/list/ZVCollectionViewController.h"
#include "sdk/cloud/model/ZelvarSDKModel.h"

using ui::IndexPath;

namespace {

/// After the list has followed the preview it is scrolled at least this far.
constexpr double kLeastFollowOffset = 64;

bool isPicture(const ListItem& item) {
  if (const auto file = item.as<ZelvarFile>()) return isImageFile(*file);
  const auto asset = item.as<ZVAssetInfo>();
  return asset && asset->type() == ZVAssetInfo::Type::image;
}

/// The best picture that is at hand; a cell shows only a square part of it.
ui::Image zoomPicture(const ListItem& item, const ui::Image& inCell) {
  if (const auto file = item.as<ZelvarFile>()) {
    for (const int size : {640, 256, int{kFullSize}}) {
      if (const ui::Image cached = thumbWithSize(*file, size)) return cached;
    }
    return {};
  }
  const auto asset = item.as<ZVAssetInfo>();
  if (!asset) return inCell;
  const ui::Image screenSized = quickScreenImage(*asset);
  return screenSized ? screenSized : inCell;
}

QRectF screenFrameOfPicture(const ZVCollectionViewCell& cell) {
  return cell.imageView()->convert(cell.imageView()->bounds(), nullptr);
}

}  // namespace

std::shared_ptr<ZVContainerViewController> ListPreview::makeContainer(IndexPath path) {
  shown_ = {list_.itemAt(path), path};
  const auto container = std::make_shared<ZVContainerViewController>();
  container->setDataSource(this);
  container->setCurrentPreviewItemIndex(index().indexOf(path));
  container->setDefaultStyle(isPicture(shown_.item) ? kTransitionPicture : kTransitionNone);
  return container;
}

// --- The preview's items ---

const PreviewIndex& ListPreview::index() {
  if (!index_ || index_->version() != list_.sectionsVersion()) {
    index_.emplace(list_.sectionArray(), list_.sectionsVersion(),
                   [this](const ListItem& item) { return list_.containerCanPreviewObject(item); });
  }
  return *index_;
}

int ListPreview::numberOfItemsInContainerViewController(ZVContainerViewController&) {
  return index().count();
}

ListItem ListPreview::previewItemAtIndexPath(ZVContainerViewController&, IndexPath path) {
  return list_.itemAt(index().pathAt(path.item));
}

// --- Following it ---

void ListPreview::follow(const ListItem& item, int index) {
  shown_ = {item, this->index().pathAt(index)};
  revealCell();
}

/// By item, not by selection: the list may have been reloaded or sorted under the preview.
IndexPath ListPreview::shownPath() {
  if (!shown_.item) return {};
  if (list_.itemAt(shown_.path) == shown_.item) return shown_.path;
  for (int i = 0; i < index().count(); ++i) {
    if (list_.itemAt(index().pathAt(i)) == shown_.item) return index().pathAt(i);
  }
  return {};
}

std::shared_ptr<ZVCollectionViewCell> ListPreview::revealCell() {
  const IndexPath path = shownPath();
  ui::CollectionView& list = *list_.collectionView();
  list.layoutNow();
  const QRectF frame = path.isValid() ? list.frameOf(path) : QRectF();
  if (frame.isNull()) return nullptr;
  list.select(path);
  // A cell behind a bar exists, but a picture cannot land on it.
  if (!list.bounds().marginsRemoved(list.inset()).intersects(frame)) {
    list.scrollTo(path, ui::CollectionView::Position::center, false);
    const double least =
        std::min({kLeastFollowOffset, list.largestOffset().y(), frame.top() - list.inset().top()});
    if (list.offset().y() < least) list.setOffset({list.offset().x(), least});
    list.layoutNow();
  }
  return std::dynamic_pointer_cast<ZVCollectionViewCell>(list.cellAt(path));
}

// --- The list's end of the zoom ---

std::shared_ptr<ui::ImageView> ListPreview::transitionSourceImageView() {
  const auto cell = revealCell();
  if (!cell) return nullptr;
  const auto picture =
      std::make_shared<ui::ImageView>(zoomPicture(shown_.item, cell->imageView()->image()));
  picture->setFrame(screenFrameOfPicture(*cell));
  return picture;
}

QRectF ListPreview::transitionDestinationImageViewFrame() {
  if (const auto cell = revealCell()) return screenFrameOfPicture(*cell);
  const auto* const layout = list_.currentLayout();
  QRectF middle({}, layout ? layout->itemSize() : QSizeF(0, 0));
  middle.moveCenter(list_.view()->bounds().center());
  return list_.view()->convert(middle, nullptr);
}
