#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "service/account/Tree.h"

namespace service {

/// Finds pictures by their name or city, and remembers the last results: clients ask for one page
/// after the other. Belongs to the thread that has the database.
class PictureSearch {
 public:
  using Ids = std::vector<int64_t>;

  explicit PictureSearch(const Tree& tree) : tree_(tree) {}

  /// The last changed first. All pages are of the list with which the first one began.
  std::shared_ptr<const Ids> find(uint64_t user, const std::string& text, bool isFirstPage) const;

 private:
  struct Result {
    uint64_t user = 0;
    std::string text;
    int64_t change = 0;
    std::shared_ptr<const Ids> ids;
  };

  Ids search(uint64_t user, const std::string& text) const;

  const Tree& tree_;
  mutable std::deque<Result> results_;  // the newest first
};

}  // namespace service
