// Finding one's way in long lists: zoom, the fast-scroll handle, thumbnails read ahead, search.
#include "app/routes/Routes.h"
#include "app/routes/Search.h"
#include "app/shared/images/ItemPictures.h"
#include "app/shared/screens/list/FastScroller.h"
#include "app/shared/screens/list/GridZoom.h"
#include "app/shared/screens/list/ZVCollectionViewController.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/model/ZelvarFile.h"

namespace {

constexpr qsizetype kPreloadCount = 20;
constexpr int kPreloadSize = 256;

}  // namespace

void ZVCollectionViewController::addGridZoom() {
  gridZoom_ = std::make_shared<GridZoom>(collectionView_, weakly([this] { return makeLayout(); }),
                                         weakly([this] { zoomPinchDidFinish(); }));
}

// --- Fast scroll ---

void ZVCollectionViewController::addIndicatorSlider() {
  FastScroller::SectionChanged showText;
  if (indicatorSliderStyle == IndicatorSliderStyle::withText) {
    showText = weakly([this](int section) {
      const ListItem first = itemAt({std::max(section, topEmptySectionCount), 0});
      if (first) resetSlider(*indicatorSlider(), first);
    });
  }
  const double bottom = hidesBottomBarWhenPushed() ? 0 : bottomGuideLength();
  fastScroller_ = std::make_shared<FastScroller>(
      collectionView_, QMarginsF(0, collectionView_->inset().top(), 0, bottom), showText);

  // A drag of the handle must not select what lies under it.
  const auto allowSlide = weakly([this](bool allowed) {
    if (thumbSliderPanGesture_) thumbSliderPanGesture_->setEnabled(allowed && isEditing());
    if (allowed) loadNextPageIfShort();
  });
  indicatorSlider()->on(ui::ControlEvent::down, [=](ui::Control&) { allowSlide(false); });
  indicatorSlider()->on(ui::ControlEvent::cancel, [=](ui::Control&) { allowSlide(true); });
}

ZVSlider* ZVCollectionViewController::indicatorSlider() const {
  return fastScroller_ ? fastScroller_->slider().get() : nullptr;
}

bool ZVCollectionViewController::isScrolledFast() const {
  return fastScroller_ && fastScroller_->slider()->isHighlighted();
}

void ZVCollectionViewController::didScroll(ui::ScrollView&) {
  if (fastScroller_) fastScroller_->listDidScroll();
}

void ZVCollectionViewController::didEndDragging(ui::ScrollView&, bool decelerates) {
  if (!decelerates) scrollViewDidEndScroll();
}

void ZVCollectionViewController::didEndDecelerating(ui::ScrollView&) {
  scrollViewDidEndScroll();
}

void ZVCollectionViewController::scrollViewDidEndScroll() {
  if (fastScroller_) fastScroller_->listDidEndScroll();
  if (shouldPreloadThumb) preloadThumbFile();
}

/// Reading them once puts them into the system's file cache.
void ZVCollectionViewController::preloadThumbFile() {
  const auto visible = collectionView_->visiblePaths();
  ui::IndexPath path = visible.empty() ? ui::IndexPath{0, 0} : visible.back();
  ZelvarFileList files;
  for (++path.item; path.section < sectionCount() && files.size() < kPreloadCount;) {
    const ListItem item = itemAt(path);
    if (const auto file = item.as<ZelvarFile>()) files << file;
    path = item ? ui::IndexPath{path.section, path.item + 1} : ui::IndexPath{path.section + 1, 0};
  }
  platform::Queue::global().async([files] {
    for (const ZelvarFilePtr& file : files) thumbWithSize(*file, kPreloadSize);
  });
}

// --- Search ---

void ZVCollectionViewController::searchReusableHeaderDidClicked(ZVReusableSearchHeader&) {
  using Delegate = ZVCollectionViewControllerDelegate;
  const auto tell = [weak = searchDelegate_](void (Delegate::*event)()) {
    return [=] {
      if (const auto delegate = weak.lock()) (*delegate.*event)();
    };
  };
  const auto delegate = searchDelegate_.lock();
  ui::ViewController* const parent = delegate ? delegate->searchParentViewController() : nullptr;
  routes::open(parent ? *parent : *this,
               route::Search{.didShow = tell(&Delegate::searchControllerDidShow),
                             .willHide = tell(&Delegate::searchControllerWillHide),
                             .didHide = tell(&Delegate::searchControllerDidHide)});
}
