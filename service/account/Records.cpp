#include "service/account/Records.h"

#include <sqlite3.h>

#include <string>

#include "service/account/Items.h"

namespace service {

Records::Records(base::Database opened)
    : database(std::move(opened)),
      tree(database),
      pictures(tree),
      feed(database, tree),
      albums(database, tree),
      albumFeed(database, albums),
      contents(database, tree),
      uploads(database, tree, albums, contents,
              [this](uint64_t sender, const Entry& file) { announce(sender, file); }) {
  // Else SQLite plans a statement anew for each value of "bin = ?": some may ask for another index.
  sqlite3_db_config(database.handle().getHandle(), SQLITE_DBCONFIG_ENABLE_QPSG, 1, nullptr);
}

void Records::announce(uint64_t sender, const Entry& file) {
  if (const std::optional<Album> album = albums.find(sender, file.user)) {
    const std::string post = mediaOf(file).feed_id();
    albumFeed.addFile(*album, sender, post, file);
    albumFeed.reportFiles(*album, sender, post);
  } else {
    feed.add(RecentFeed::Activity::uploaded, file);
  }
}

}  // namespace service
