#pragma once

#include <cstdint>
#include <utility>

#include "base/Database.h"
#include "service/account/AlbumFeed.h"
#include "service/account/Albums.h"
#include "service/account/PictureSearch.h"
#include "service/account/RecentFeed.h"
#include "service/account/StoredContents.h"
#include "service/account/Tree.h"
#include "service/account/Uploads.h"

namespace service {

/// The whole model over one connection to its database. Belongs to one thread at a time.
struct Records {
  explicit Records(base::Database opened);
  Records(const Records&) = delete;
  Records& operator=(const Records&) = delete;

  /// An uploaded file shows in the feed of its album, or in that of its user.
  void announce(uint64_t sender, const Entry& file);

  base::Database database;
  Tree tree;
  PictureSearch pictures;
  RecentFeed feed;
  Albums albums;
  AlbumFeed albumFeed;
  StoredContents contents;
  Uploads uploads;
};

}  // namespace service
