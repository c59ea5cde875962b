// The feed of the shared albums, their messages, comments and likes.

#include <limits>

#include "base/Text.h"
#include "sdk/cloud/protocol/albumfeed.pb.h"
#include "sdk/cloud/protocol/albumfile.pb.h"
#include "service/account/AlbumItems.h"
#include "service/account/Items.h"

namespace service {
namespace {

constexpr size_t kPageSize = 20;

struct AlbumPost {
  Album album;
  Post post;
};

AlbumPost findPost(const View& account, const std::string& id) {
  const std::optional<Post> post = account.albumFeed.post(id);
  const auto album = post ? account.albums.find(account.user, post->album) : std::nullopt;
  if (!album) throw Refusal{Code::noFile};
  return {*album, *post};
}

/// Feed and messages are paged alike: an empty page tells that there is nothing newer. Tells
/// whether the client has the whole list then.
template <class Request, class Reply, class FillPage>
bool fillAlbumPage(const View& account, const Request& request, Reply& reply, FillPage fillPage) {
  checkLogins(account, request.local_version());
  auto version = ListVersion::startOfPage(request.load_type() == 0, request.local_version(),
                                          account.albums.lastChange(account.user));
  if (version) {
    const bool isFirst = version->place == ListVersion::kTop;
    if (fillPage(*version) == 0 && isFirst) reply.set_list_empty(true);
  } else {
    version = ListVersion::parse(request.local_version());
  }
  reply.set_server_version(version->text() + loginsOf(account));
  return version->isFinished();
}

void listPosts(const View& account, const zelvar::ShareDirFeedListMsgReq& request,
               zelvar::ShareDirFeedListMsgRsp& reply) {
  const bool isFinished = fillAlbumPage(account, request, reply, [&](ListVersion& version) {
    for (const Post& post : account.albumFeed.posts(account.user, version, kPageSize)) {
      fillPost(account, account.albums.find(account.user, post.album).value(), post,
               *reply.add_feeds());
    }
    return reply.feeds_size();
  });
  // The client inverts the feed's flag and not that of the messages; its callers get "has more".
  reply.set_list_flag(isFinished);
}

void showPost(const View& account, const zelvar::ShareDirFeedMsgReq& request,
              zelvar::ShareDirFeedMsgRsp& reply) {
  const auto [album, post] = findPost(account, request.feed_id());
  fillPost(account, album, post, *reply.mutable_feed(), std::numeric_limits<int>::max());
}

void fillMessage(const View& account, const AlbumMessage& message, zelvar::ShareDirMessage& item) {
  const Album album = account.albums.find(account.user, message.album).value();
  item.set_message_id(std::to_string(message.time));
  item.set_message_type(static_cast<uint32_t>(message.type));
  item.set_create_time(static_cast<uint64_t>(message.time));
  fillUser(account, message.actor, *item.mutable_user());
  fillFolder(account, album, account.tree.root(album.id), *item.mutable_dir());
  if (const std::optional<Post> post = account.albumFeed.post(message.subject)) {
    fillPost(account, album, *post, *item.mutable_feed());
  } else if (const std::optional<Entry> file = account.tree.find(album.id, message.subject)) {
    fillEntry(account, album, *file, *item.mutable_file());
  }
  for (const Comment& comment : account.albumFeed.comments(message.subject)) {
    if (comment.id == message.comment) fillComment(account, comment, *item.mutable_comment());
  }
}

void listMessages(const View& account, const zelvar::ShareDirMessageListMsgReq& request,
                  zelvar::ShareDirMessageListMsgRsp& reply) {
  const bool isFinished = fillAlbumPage(account, request, reply, [&](ListVersion& version) {
    for (const auto& message : account.albumFeed.messages(account.user, version, kPageSize)) {
      fillMessage(account, message, *reply.add_messages());
    }
    return reply.messages_size();
  });
  reply.set_list_flag(!isFinished);
}

// Comments and likes. A request names either a file or a post.

template <class Request, class React>
void reactTo(Account& account, const Request& request, React react) {
  if constexpr (requires { request.feed_id(); }) {
    const auto [album, post] = findPost(account, request.feed_id());
    react(Subject{album, post.id, post.author});
  } else {
    const auto [album, file] = account.albums.file(account.user, request.file_id());
    zelvar::FileExtInfo media = mediaOf(file);
    react(Subject{album, file.key, media.uploader_uin()});
    // Listings show the counts, so the file has changed.
    media.set_comment_count(static_cast<uint32_t>(account.albumFeed.comments(file.key).size()));
    media.set_like_count(static_cast<uint32_t>(account.albumFeed.likes(file.key).size()));
    account.tree.setMedia(file, media.SerializeAsString());
  }
}

int64_t commentId(const std::string& text) {
  return base::toNumber<int64_t>(text).value_or(0);
}

template <class Request, class Reply>
void addComment(Account& account, const Request& request, Reply& reply) {
  reactTo(account, request, [&](const Subject& subject) {
    reply.set_text(std::to_string(account.albumFeed.comment(
        subject, account.user, request.content(), commentId(request.reply().comment_id()))));
  });
}

template <class Request, class Reply>
void removeComment(Account& account, const Request& request, Reply&) {
  reactTo(account, request, [&](const Subject& subject) {
    account.albumFeed.removeComment(subject, account.user, commentId(request.comment_id()));
  });
}

template <class Request, class Reply>
void like(Account& account, const Request& request, Reply&) {
  reactTo(account, request, [&](const Subject& subject) {
    account.albumFeed.like(subject, account.user, request.like());
  });
}

}  // namespace

std::vector<Command> albumFeedCommands() {
  using namespace zelvar;
  return {
      once(
          command(245224, &addComment<ShareDirFileAddCommentMsgReq, ShareDirFileAddCommentMsgRsp>)),
      command(245225,
              &removeComment<ShareDirFileDeleteCommentMsgReq, ShareDirFileDeleteCommentMsgRsp>),
      command(245226, &like<ShareDirFileLikeMsgReq, ShareDirFileLikeMsgRsp>),
      command(245240, &listPosts),
      command(245241, &showPost),
      once(
          command(245242, &addComment<ShareDirFeedAddCommentMsgReq, ShareDirFeedAddCommentMsgRsp>)),
      command(245243,
              &removeComment<ShareDirFeedDeleteCommentMsgReq, ShareDirFeedDeleteCommentMsgRsp>),
      command(245244, &like<ShareDirFeedLikeMsgReq, ShareDirFeedLikeMsgRsp>),
      command(245250, &listMessages),
  };
}

}  // namespace service
