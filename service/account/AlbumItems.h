#pragma once

#include "sdk/cloud/protocol/album.pb.h"
#include "service/account/Account.h"

namespace service {

/// How the things of shared albums stand in responses.

void fillUser(const View& account, uint64_t user, zelvar::ShareDirUser& item);
/// A folder of the album, the root included, with the album's owner and description.
void fillFolder(const View& account, const Album& album, const Entry& folder,
                zelvar::ShareDirDir& item);
/// The root with members, counts, cover and news, as the asking member sees it.
void fillAlbum(const View& account, const Album& album, zelvar::ShareDirDir& item);
void fillEntry(const View& account, const Album& album, const Entry& folder, zelvar::DirItem& item);
void fillEntry(const View& account, const Album& album, const Entry& file, zelvar::FileItem& item);
void fillComment(const View& account, const Comment& comment, zelvar::ShareDirComment& item);
/// In a list, a post stands with its first files only.
void fillPost(const View& account, const Album& album, const Post& post, zelvar::ShareDirFeed& item,
              int mostFiles = 100);

/// The likes and comments of a file or a post.
template <class Item>
void fillReactions(const View& account, const std::string& subject, Item& item) {
  for (const uint64_t user : account.albumFeed.likes(subject)) {
    fillUser(account, user, *item.add_likes());
  }
  for (const Comment& comment : account.albumFeed.comments(subject)) {
    fillComment(account, comment, *item.add_comments());
  }
}

}  // namespace service
