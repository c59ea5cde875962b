#include "app/features/photos/timeline/ZVCloudPhotosViewController.h"

#include "app/features/photos/timeline/JXRBackupedCollectionViewController.h"
#include "app/features/photos/timeline/PhotoDays.h"
#include "app/features/photos/timeline/ZVPoiEditViewController.h"
#include "base/Process.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"

using Source = route::Photos::Source;

namespace {

/// A photo that was added between two pages pushes another onto both.
ZelvarFileList joined(const ListSection& shown, const ZelvarFileList& page) {
  ItemSet all;
  all.addAll(shown);
  all.addAll(ListSection(page.begin(), page.end()));
  ZelvarFileList files;
  for (const ListItem& item : all.items()) files << item.as<ZelvarFile>();
  return files;
}

}  // namespace

ZVCloudPhotosViewController::ZVCloudPhotosViewController(Source sourceType, const QString& tagName)
    : sourceType_(sourceType), tagName_(tagName) {
  shouldUseSearchHeader = false;
  setHidesBottomBarWhenPushed(true);
  setTitle(tagName);
}

void ZVCloudPhotosViewController::viewDidLoad() {
  PhotoGridViewController::viewDidLoad();
  if (sourceType_ == Source::place) {
    observer_.observe(kPhotoTimelineChangedNotification, [this](const auto&) { showPlace(); });
  }
}

/// A search begins anew with its first page, so whoever has gone on from there keeps the place.
CloudLists ZVCloudPhotosViewController::shownLists() const {
  return pageIndex_ > 1 ? CloudLists() : PhotoGridViewController::shownLists();
}

void ZVCloudPhotosViewController::beginLoadData(bool refresh) {
  if (!refresh && loadingPage_) return;
  PhotoGridViewController::beginLoadData(refresh);
  if (sourceType_ == Source::tag) return loadTagPage(refresh ? 0 : pageIndex_);
  showPlace();
  if (const auto timeline = JXRBackupedCollectionViewController::defaultViewController()) {
    timeline->startLoad(true);
  }
}

void ZVCloudPhotosViewController::endLoadData(bool hasMore, const platform::Error& error) {
  const std::optional<int> page = std::exchange(loadingPage_, std::nullopt);
  if (page && !error) pageIndex_ = *page + 1;
  // A page that failed can be asked for again.
  PhotoGridViewController::endLoadData(error ? this->hasMore() && hasData() : hasMore, error);
}

void ZVCloudPhotosViewController::showPlace() {
  const auto timeline = JXRBackupedCollectionViewController::defaultViewController();
  ListSections sections = timeline ? timeline->sectionObjectsForPoi(tagName_) : ListSections();
  std::vector<ListHeader> headers;
  for (const ListSection& section : sections) headers.emplace_back(photos::titleOf(section));
  showSections(std::move(sections), std::move(headers));
}

void ZVCloudPhotosViewController::loadTagPage(int page) {
  loadingPage_ = page;
  load([page, tag = tagName_,
        shown = page == 0 ? ListSection() : itemArray()](const ListLoader::Reply& reply) {
    base::shared<ZelvarSDK>()->searchImageByFeature(
        tag, page, [=](ZelvarFileList files, bool finished, uint32_t, platform::Error error) {
          reply({.hasMore = !finished && !files.isEmpty(), .error = error},
                [=] { return photos::groupByDayAndPlace(joined(shown, files)); });
        });
  });
}
