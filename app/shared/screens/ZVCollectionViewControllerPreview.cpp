#include "app/common/items/CloudItems.h"
#include "app/services/local/LocalMedia.h"
#include "app/shared/images/ItemPictures.h"
#include "app/shared/pager/ZVContainerViewController.h"
#include "app/shared/screens/ZVCollectionViewController.h"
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

// --- Opening ---

bool ZVCollectionViewController::shouldPushToContainerViewController() const {
  return !isEditing() || selectedUseCheckButton;
}

bool ZVCollectionViewController::containerCanPreviewObject(const ListItem& item) const {
  if (dynamic_cast<const ZelvarFile*>(item.model())) {
    return !dynamic_cast<const ZelvarNote*>(item.model());
  }
  return dynamic_cast<const ZVAssetInfo*>(item.model());
}

std::shared_ptr<ZVContainerViewController> ZVCollectionViewController::makeContainer(
    IndexPath path) {
  const ListItem item = itemAt(path);
  const auto container = std::make_shared<ZVContainerViewController>();
  container->setDataSource(this);
  container->setDelegate(this);
  container->setCurrentPreviewItemIndex(previewIndexPath(path));
  container->setDefaultStyle(isPicture(item) ? kTransitionPicture : kTransitionNone);
  if (isEditing() && item.as<ZVAssetInfo>()) {
    container->setSelectedItems(std::shared_ptr<ItemSet>(shared_from_this(), &selectedSet()));
  }
  return container;
}

void ZVCollectionViewController::openPreview(IndexPath path) {
  ui::NavigationController* navigation = navigationController();
  if (!navigation || navigation->topPage()->isAnimating()) return;
  if (!shouldPushToContainerViewController() || !containerCanPreviewObject(itemAt(path))) return;
  previewed_ = {itemAt(path), path};
  navigation->push(makeContainer(path), true);
}

// --- The preview's items ---

const PreviewIndex& ZVCollectionViewController::previewIndex() {
  if (!previewIndex_ || previewIndex_->version() != sectionsVersion()) {
    previewIndex_.emplace(sectionArray(), sectionsVersion(),
                          [this](const ListItem& item) { return containerCanPreviewObject(item); });
  }
  return *previewIndex_;
}

int ZVCollectionViewController::previewIndexPath(IndexPath path) {
  return previewIndex().indexOf(path);
}

int ZVCollectionViewController::numberOfItemsInContainerViewController(ZVContainerViewController&) {
  return previewIndex().count();
}

ListItem ZVCollectionViewController::previewItemAtIndexPath(ZVContainerViewController&,
                                                            IndexPath path) {
  return itemAt(previewIndex().pathAt(path.item));
}

// --- Following it ---

void ZVCollectionViewController::scrollFromIndex(ZVContainerViewController& container, int, int to,
                                                 const ListItem& object) {
  if (container.isMovingToParent()) return;
  previewed_ = {object, previewIndex().pathAt(to)};
  revealPreviewedCell();
}

/// By item, not by selection: the list may have been reloaded or sorted under the preview.
IndexPath ZVCollectionViewController::previewedPath() {
  if (!previewed_.item) return {};
  if (itemAt(previewed_.path) == previewed_.item) return previewed_.path;
  const PreviewIndex& index = previewIndex();
  for (int i = 0; i < index.count(); ++i) {
    if (itemAt(index.pathAt(i)) == previewed_.item) return index.pathAt(i);
  }
  return {};
}

std::shared_ptr<ZVCollectionViewCell> ZVCollectionViewController::revealPreviewedCell() {
  const IndexPath path = previewedPath();
  ui::CollectionView& list = *collectionView_;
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

std::shared_ptr<ui::ImageView> ZVCollectionViewController::transitionSourceImageView() {
  const auto cell = revealPreviewedCell();
  if (!cell) return nullptr;
  const auto picture =
      std::make_shared<ui::ImageView>(zoomPicture(previewed_.item, cell->imageView()->image()));
  picture->setFrame(screenFrameOfPicture(*cell));
  return picture;
}

QColor ZVCollectionViewController::transitionSourceBackgroundColor() {
  return collectionView_->backgroundColor();
}

QRectF ZVCollectionViewController::transitionDestinationImageViewFrame() {
  if (const auto cell = revealPreviewedCell()) return screenFrameOfPicture(*cell);
  QRectF middle({}, currentLayout() ? currentLayout()->itemSize() : QSizeF(0, 0));
  middle.moveCenter(view()->bounds().center());
  return view()->convert(middle, nullptr);
}
