#include "service/account/AlbumItems.h"

#include "service/account/Items.h"
#include "service/account/Values.h"

namespace service {
namespace {

void fillMember(const View& account, const Album& album, const Member& member,
                zelvar::ShareDirUser& item) {
  fillUser(account, member.user, item);
  if (member.invitedBy != 0) item.set_invite_nickname(nicknameOf(account, member.invitedBy));
  item.set_join_time(static_cast<uint64_t>(member.joined) * 1000);
  item.set_upload_file_count(
      static_cast<uint32_t>(account.albumFeed.fileCount(album, member.user)));
}

void fillNews(const View& account, const Album& album, zelvar::ShareDirDir& item) {
  zelvar::DirRecentOpInfo& last = *item.mutable_recent_op();
  last.set_uin(album.lastActor);
  last.set_nickname(nicknameOf(account, album.lastActor));
  last.set_time(static_cast<uint64_t>(album.lastTime));
  last.set_description(last.nickname() + album.lastAction);
  last.set_feed_desc(last.description());
  if (const std::optional<Post> post = account.albumFeed.lastPost(album)) {
    item.set_feed_desc(post->description);
    fillUser(account, post->author, *item.mutable_feed_user());
  }
}

}  // namespace

void fillUser(const View& account, uint64_t user, zelvar::ShareDirUser& item) {
  item.set_uin(user);
  item.set_nickname(nicknameOf(account, user));
  item.set_logo(account.links.avatar(user));
}

void fillEntry(const View& account, const Album& album, const Entry& folder,
               zelvar::DirItem& item) {
  fill(folder, item);
  if (folder.parent == 0) {
    item.set_dir_name(album.name);
    item.mutable_ext_info()->set_owner_uin(album.owner);
  } else {
    if (folder.parentName.empty()) item.set_parent_dir_name(album.name);
    item.mutable_ext_info()->ParseFromString(folder.media);
  }
  item.mutable_ext_info()->set_owner_name(nicknameOf(account, item.ext_info().owner_uin()));
}

void fillEntry(const View& account, const Album& album, const Entry& file, zelvar::FileItem& item) {
  fill(account, file, item);
  if (file.parentName.empty()) item.set_parent_dir_name(album.name);
  zelvar::FileExtInfo& details = *item.mutable_ext_info();
  details.clear_pic_group_id();
  details.set_uploader_name(nicknameOf(account, details.uploader_uin()));
}

void fillFolder(const View& account, const Album& album, const Entry& folder,
                zelvar::ShareDirDir& item) {
  fillEntry(account, album, folder, *item.mutable_dir());
  fillUser(account, album.owner, *item.mutable_create_user());
  item.set_description(album.description);
}

void fillAlbum(const View& account, const Album& album, zelvar::ShareDirDir& item) {
  fillFolder(account, album, account.tree.root(album.id), item);
  item.mutable_dir()->set_modify_time(album.lastTime);
  item.set_file_count(static_cast<uint32_t>(account.albumFeed.fileCount(album, 0)));
  for (const Member& member : account.albums.members(album)) {
    fillMember(account, album, member, *item.add_users());
    if (member.user == account.user) item.set_red_dot(member.hasUnseenNews ? 1 : 0);
  }
  item.set_user_count(static_cast<uint32_t>(item.users_size()));
  for (const Entry& newest :
       account.tree.listFiles(album.id, {FileKind::picture}, true, "", 1).entries) {
    fillEntry(account, album, newest, *item.mutable_dir()->mutable_cover_file());
  }
  fillNews(account, album, item);
}

void fillComment(const View& account, const Comment& comment, zelvar::ShareDirComment& item) {
  item.set_comment_id(std::to_string(comment.id));
  item.set_create_time(static_cast<uint64_t>(comment.time / 1000));
  fillUser(account, comment.author, *item.mutable_create_user());
  item.set_content(comment.text);
  if (comment.repliesTo == 0) return;
  item.mutable_reply()->set_comment_id(std::to_string(comment.repliesTo));
  fillUser(account, comment.repliedUser, *item.mutable_reply()->mutable_user());
}

void fillPost(const View& account, const Album& album, const Post& post, zelvar::ShareDirFeed& item,
              int mostFiles) {
  constexpr uint32_t kFilesAdded = 1;
  item.set_feed_id(post.id);
  item.set_feed_type(kFilesAdded);
  item.set_create_time(static_cast<uint64_t>(post.time));
  item.set_description(post.description);
  fillUser(account, post.author, *item.mutable_owner());
  fillFolder(account, album, account.tree.root(album.id), *item.mutable_dir());
  for (const std::string& id : account.albumFeed.filesOf(post, mostFiles)) {
    fillEntry(account, album, account.tree.file(album.id, id), *item.add_files());
  }
  fillReactions(account, post.id, item);
}

}  // namespace service
