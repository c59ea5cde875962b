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

void searchPages(const QString& tag, int page, int count, const ListSection& before,
                 const ListLoader::Reply& reply) {
  base::shared<ZelvarSDK>()->searchImageByFeature(
      tag, page, [=](ZelvarFileList files, bool finished, uint32_t, platform::Error error) {
        const ZelvarFileList found = joined(before, files);
        const bool hasMore = !finished && !files.isEmpty();
        if (!error && hasMore && page + 1 < count) {
          return searchPages(tag, page + 1, count, {found.begin(), found.end()}, reply);
        }
        reply({.hasMore = hasMore, .error = error},
              [=] { return photos::groupByDayAndPlace(found); });
      });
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

void ZVCloudPhotosViewController::beginLoadData(bool refresh) {
  if (!refresh && isLoading()) return;
  PhotoGridViewController::beginLoadData(refresh);
  if (sourceType_ == Source::tag) {
    return refresh ? loadTagPages(0, std::max(pageCount_, 1))
                   : loadTagPages(pageCount_, pageCount_ + 1);
  }
  showPlace();
  if (const auto timeline = JXRBackupedCollectionViewController::defaultViewController()) {
    timeline->startLoad(true);
  }
}

void ZVCloudPhotosViewController::endLoadData(bool hasMore, const platform::Error& error) {
  if (!error) pageCount_ = pageCountAfterLoad_;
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

void ZVCloudPhotosViewController::loadTagPages(int first, int count) {
  pageCountAfterLoad_ = count;
  load(std::bind_front(&searchPages, tagName_, first, count,
                       first == 0 ? ListSection() : itemArray()));
}
