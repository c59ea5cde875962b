// Models of shared albums.

#include "sdk/cloud/facade/convert/ToModels.h"
#include "sdk/cloud/protocol/album.pb.h"

namespace facade {
namespace {

/// Invalid for a time that no date can hold.
QDateTime dateAtSeconds(uint64_t seconds) {
  constexpr uint64_t latest = std::numeric_limits<int64_t>::max() / 1000;
  return seconds < latest ? QDateTime::fromSecsSinceEpoch(static_cast<qint64>(seconds), Qt::UTC)
                          : QDateTime();
}

QDateTime dateAtMicroseconds(uint64_t microseconds) {
  return QDateTime::fromMSecsSinceEpoch(static_cast<qint64>(microseconds / 1000), Qt::UTC);
}

ShareAlbumRecentOpPtr operationOf(const zelvar::DirRecentOpInfo& latest) {
  auto operation = std::make_shared<ShareAlbumRecentOp>();
  operation->setUin(latest.uin());
  operation->setNickname(toText(latest.nickname()));
  operation->setTime(latest.time());
  operation->setDesc(toText(latest.description()));
  operation->setFeedDesc(toText(latest.feed_desc()));
  return operation;
}

}  // namespace

ZelvarUserPtr userWithShareAlbumUser(const zelvar::ShareDirUser& member) {
  auto user = std::make_shared<ZelvarUser>();
  user->setUin(static_cast<int64_t>(member.uin()));
  user->setName(toText(member.nickname()));
  user->setLogo(toText(member.logo()));
  user->setInvite_nickname(toText(member.invite_nickname()));
  user->setUpload_file_count(member.upload_file_count());
  user->setJoin_time(dateAtSeconds(member.join_time() / 1'000'000));
  return user;
}

ZelvarDirPtr dirWithShareAlbumDir(const zelvar::ShareDirDir& album) {
  auto dir = dirWithDirItem(album.dir());
  dir->setCreateUser(userWithShareAlbumUser(album.create_user()));
  dir->setDir_desc(toText(album.description()));
  dir->setFile_count(album.file_count());
  dir->setUser_count(album.user_count());
  dir->setUserList(modelsOf(album.users(), userWithShareAlbumUser));
  dir->setFeed_desc(toText(album.feed_desc()));
  dir->setFeed_user(userWithShareAlbumUser(album.feed_user()));
  dir->setRecentOp(operationOf(album.recent_op()));
  dir->setHasRedDot(album.red_dot() != 0);
  return dir;
}

ShareAlbumCommentPtr commentWithShareAlbumComment(const zelvar::ShareDirComment& item) {
  auto comment = std::make_shared<ShareAlbumComment>();
  comment->setCommentID(toText(item.comment_id()));
  comment->setCreateTime(dateAtSeconds(item.create_time()));
  comment->setCreateUser(userWithShareAlbumUser(item.create_user()));
  comment->setContent(toText(item.content()));
  comment->setReplyCommentID(toText(item.reply().comment_id()));
  comment->setReplyUser(userWithShareAlbumUser(item.reply().user()));
  return comment;
}

ShareAlbumFeedPtr feedWithShareAlbumFeed(const zelvar::ShareDirFeed& item) {
  auto feed = std::make_shared<ShareAlbumFeed>();
  feed->setFeedID(toText(item.feed_id()));
  feed->setFeedType(item.feed_type());
  feed->setCreateTime(dateAtMicroseconds(item.create_time()));
  feed->setFeedDesc(toText(item.description()));
  feed->setOwner(userWithShareAlbumUser(item.owner()));
  feed->setDir(dirWithShareAlbumDir(item.dir()));
  feed->setFileList(modelsOf(item.files(), fileWithFileItem));
  feed->setLikeList(modelsOf(item.likes(), userWithShareAlbumUser));
  feed->setCommentList(modelsOf(item.comments(), commentWithShareAlbumComment));
  for (const ZelvarFilePtr& file : feed->fileList()) file->setPdirkey(feed->dir()->dirkey());
  return feed;
}

ShareAlbumMessagePtr messageWithShareAlbumMessage(const zelvar::ShareDirMessage& item) {
  auto message = std::make_shared<ShareAlbumMessage>();
  message->setMessageID(toText(item.message_id()));
  message->setMessageType(item.message_type());
  message->setCreateTime(dateAtMicroseconds(item.create_time()));
  message->setUser(userWithShareAlbumUser(item.user()));
  message->setComment(commentWithShareAlbumComment(item.comment()));
  message->setFeed(feedWithShareAlbumFeed(item.feed()));
  message->setDir(dirWithShareAlbumDir(item.dir()));
  message->setFile(fileWithFileItem(item.file()));
  return message;
}

}  // namespace facade
