#pragma once

#include <optional>

#include "app/common/items/ItemSet.h"
#include "app/features/search/LocalSearch.h"

/// The photo timeline's groups whose place contains the text; nullopt while there is no timeline.
using PlaceSearch = std::function<std::optional<ListSections>(const QString& text)>;

/// The three searches of one text and what they have found so far. Answers for an earlier text are
/// dropped. Main thread.
class SearchResults final : public ui::Object {
 public:
  enum Section {
    kByName = 0,     // folders, files and notes of the cache
    kByPlace = 1,    // photos of the timeline
    kByContent = 2,  // the first photos that the service finds
    kSectionCount = 3,
  };

  enum class Change { any, photosAdded };
  using Changed = std::function<void(Change change)>;

  /// `changed` is called after each change of the text or the results.
  SearchResults(PlaceSearch placeSearch, Changed changed);

  const QString& searchText() const { return searchText_; }
  void setSearchText(const QString& text);

  const ListSections& sectionObjects() const { return sectionObjects_; }
  /// How many there are by content, with those that are not loaded yet.
  size_t photosFound() const;
  /// For whoever comes to the end of those by content.
  void loadMorePhotos();
  /// All searches for a text have ended and found nothing.
  bool isEmptyResult() const;
  /// Pictures were searched by what they show, too: the service does that.
  bool wasContentSearched() const { return wasContentSearched_; }
  void removeItems(const ItemSet& gone);
  /// Again when photos may have another place.
  void searchPoiPictures();

 private:
  void setDiskFileSections(ListSection items, const platform::Error& error);
  void searchTagPictures();

  const PlaceSearch placeSearch_;
  const Changed changed_;
  const std::shared_ptr<LocalSearch> localSearch_;
  QString searchText_;
  uint64_t searchNumber_ = 0;  // the same text may come back while its old pages are on their way
  ListSections sectionObjects_ = ListSections(kSectionCount);
  bool searchingFile_ = false;
  bool searchingTag_ = false;
  bool wasContentSearched_ = true;
  int nextPage_ = 0;  // of photos by content
  bool hasMorePhotos_ = false;
  size_t photosFound_ = 0;
};
