#include "service/account/PictureSearch.h"

#include <algorithm>

#include "service/account/Items.h"
#include "service/account/Places.h"

namespace service {
namespace {

constexpr size_t kMostResults = 8;

}  // namespace

std::shared_ptr<const PictureSearch::Ids> PictureSearch::find(uint64_t user,
                                                              const std::string& text,
                                                              bool isFirstPage) const {
  const int64_t change = tree_.lastChange(user);
  const auto known = std::ranges::find_if(
      results_, [&](const Result& result) { return result.user == user && result.text == text; });
  if (known != results_.end() && (!isFirstPage || known->change == change)) return known->ids;
  const auto ids = std::make_shared<const Ids>(search(user, text));
  std::erase_if(results_, [&](const Result& old) { return old.user == user && old.text == text; });
  results_.push_front({user, text, change, ids});
  if (results_.size() > kMostResults) results_.pop_back();
  return ids;
}

PictureSearch::Ids PictureSearch::search(uint64_t user, const std::string& text) const {
  const bool isCity = std::ranges::any_of(citiesNamed(text),
                                          [&](const Place* place) { return text == place->city; });
  Ids ids;
  tree_.eachFile(user, FileKind::picture, [&](const FileFacts& picture) {
    const auto isThere = [&] {
      const Place* const place = placeOf(mediaOf(picture));
      return place && text == place->city;
    };
    if (picture.name.find(text) != std::string::npos || (isCity && isThere())) {
      ids.push_back(picture.id);
    }
  });
  return ids;
}

}  // namespace service
