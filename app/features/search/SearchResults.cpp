#include "app/features/search/SearchResults.h"

#include "app/common/LogModules.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/foundation/Log.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarFile.h"

using platform::Error;

namespace {

bool showsTheSame(const ListItem& one, const ListItem& other) {
  const auto name = [](const ListItem& item) {
    return static_cast<const ZelvarItem*>(item.model())->name();
  };
  return one == other && name(one) == name(other);
}

}  // namespace

SearchResults::SearchResults(PlaceSearch placeSearch, Changed changed)
    : placeSearch_(std::move(placeSearch)),
      changed_(std::move(changed)),
      localSearch_(std::make_shared<LocalSearch>(
          weakly(std::bind_front(&SearchResults::setDiskFileSections, this)))) {
  localSearch_->refresh();
}

void SearchResults::setSearchText(const QString& text) {
  if (!text.isEmpty() && text == searchText_) return;
  platform::logInfo(kModuleNone, "searchText: " + text);
  searchText_ = text;
  ++searchNumber_;
  // Freeing 100,000 models would hold up the key.
  platform::Queue::global().async(
      [old = std::exchange(sectionObjects_, ListSections(kSectionCount))]() mutable {
        old.clear();
      });

  searchingFile_ = !text.isEmpty();
  searchingTag_ = hasMorePhotos_ = false;
  nextPage_ = 0;
  localSearch_->search(text);
  searchPoiPictures();
  if (!text.isEmpty()) searchTagPictures();
  changed_(Change::any);
}

size_t SearchResults::photosFound() const {
  const size_t loaded = sectionObjects_[kByContent].size();
  return hasMorePhotos_ ? std::max(photosFound_, loaded) : loaded;
}

void SearchResults::loadMorePhotos() {
  if (hasMorePhotos_ && !searchingTag_) searchTagPictures();
}

bool SearchResults::isEmptyResult() const {
  return !searchText_.isEmpty() && !searchingFile_ && !searchingTag_ &&
         std::ranges::all_of(sectionObjects_, &ListSection::empty);
}

void SearchResults::removeItems(const ItemSet& gone) {
  for (ListSection& section : sectionObjects_) {
    std::erase_if(section, std::bind_front(&ItemSet::contains, &gone));
  }
  changed_(Change::any);
}

void SearchResults::setDiskFileSections(ListSection items, const Error& error) {
  if (error) {
    ZVMessageTip::error(cloudErrorDesc(error, "搜索失败"));
  } else {
    platform::logInfo(kModuleNone, QString("searchFromDB %1").arg(items.size()));
  }
  // A reload without need would cancel a tap.
  ListSection& shown = sectionObjects_[kByName];
  if (!std::exchange(searchingFile_, false) && std::ranges::equal(shown, items, showsTheSame))
    return;
  shown = std::move(items);
  changed_(Change::any);
}

void SearchResults::searchPoiPictures() {
  ListSection& photos = sectionObjects_[kByPlace];
  photos.clear();
  if (searchText_.isEmpty()) return;
  const std::optional<ListSections> groups = placeSearch_(searchText_);
  if (!groups) return platform::logError(kModuleUI, "error! 无法获取到云相册窗口");
  for (const ListSection& group : *groups) photos.insert(photos.end(), group.begin(), group.end());
}

void SearchResults::searchTagPictures() {
  searchingTag_ = true;
  const auto answered = [this, number = searchNumber_](const ZelvarFileList& files, bool isLast,
                                                       uint32_t count, const Error& error) {
    if (number != searchNumber_) return;
    searchingTag_ = false;
    wasContentSearched_ = !error;
    if (!error) {
      ListSection& photos = sectionObjects_[kByContent];
      photos.insert(photos.end(), files.begin(), files.end());
      ++nextPage_;
      photosFound_ = count;
      hasMorePhotos_ = !isLast;
    }
    changed_(Change::photosAdded);
  };
  base::shared<ZelvarSDK>()->searchImageByFeature(searchText_, nextPage_,
                                                  platform::onMain(weakly(answered)));
}
